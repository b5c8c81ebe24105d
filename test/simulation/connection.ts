import type { Cashier } from './cashier';

/** Somebody looks at what has come to a halt between the tablet and the server, and taps what is offered there. */
export async function lookAtConnection(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const orders = await app.requeueFailedOrders(cashier.counter.outlet.id);
  const rows = await app.requeueFailedRows();
  await app.clearRejectedProposals();
  await app.forgetRefusedSettings();
  return `sends ${orders} orders and ${rows} rows again, ${await decideQuarantine(cashier)}`;
}

/** What wasn't sent before the outlet was emptied goes to the server all the same, or never. */
async function decideQuarantine(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const { owner } = cashier.counter;
  const groups = (await app.listQuarantineGroups()).filter(({ keputusan }) => !keputusan);
  const told = [];
  for (const { kelompok: group } of groups) {
    if (cashier.world.random(3) === 0) {
      await app.ignoreQuarantineGroup(group, owner);
      continue;
    }
    const send = (timpa = false): Promise<unknown> =>
      app.sendQuarantineGroup(group, owner, { timpa }).catch((error: unknown) => {
        const said = error instanceof Error ? error.message : '';
        if (said === app.PESAN_KARANTINA_SUDAH_ADA) return send(true);
        // Something that it names has gone since.
        if (said.includes('pilih Abaikan')) return app.ignoreQuarantineGroup(group, owner).then(() => null);
        throw error;
      });
    if ((await send()) === null) continue;
    const [, id = ''] = /\|orders:(.*)$/.exec(group) ?? [];
    cashier.wantsBack(id);
    told.push(group.slice(group.indexOf('|') + 1));
  }
  return `and ${told.join(', ') || 'nothing'} from before the outlet was emptied`;
}
