/** "#K1-20261225-0502": its last digits tell a bill from the others and are never cut. A phone has two lines for it. */
export function BillNumber({ number }: { number: string }) {
  const [, start = '', end = ''] = /^(.*-)?(.*)$/.exec(number) ?? [];
  return (
    <span className="min-w-0 tegak:flex">
      <span className="font-biasa whitespace-nowrap tegak:truncate">#{start}</span>
      <wbr />
      <b className="shrink-0 font-tebal whitespace-nowrap">{end}</b>
    </span>
  );
}
