import { serveApp } from '#test/browser/serve';
import { killWhileWriting } from '#test/browser/kills';
import { killWhileGuardingData } from '#test/browser/safety-kills';

const KILLS = 60;

/** Kills the browser in the middle of its writes, many times, and looks for what is missing. */
export default async function durability(): Promise<void> {
  const kills = Number(process.argv[2] ?? KILLS);
  const server = await serveApp('.cache/durability');
  try {
    for (const [what, kill] of [
      ['sales', killWhileWriting],
      ['backups, restores and cleared outlets', killWhileGuardingData],
    ] as const) {
      const { killsAtStart, confirmed, faults } = await kill(server.url, kills, console.info);
      for (const fault of faults) console.error(fault);
      const result = faults.length === 0 ? 'all are there' : `${faults.length} faults`;
      console.info(
        `${what}: ${kills} kills, ${killsAtStart} more during the start, ${confirmed} had returned: ${result}`,
      );
      if (faults.length > 0) process.exitCode = 1;
    }
  } finally {
    await server.close();
  }
}
