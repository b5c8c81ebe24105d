import { serveApp } from '#test/browser/serve';
import { killWhileWriting } from '#test/browser/kills';

const KILLS = 60;

/** Kills the browser in the middle of its writes, many times, and looks for what is missing. */
export default async function durability(): Promise<void> {
  const server = await serveApp('.cache/durability');
  try {
    const { kills, killsAtStart, confirmed, faults } = await killWhileWriting(
      server.url,
      Number(process.argv[2] ?? KILLS),
      console.info,
    );
    for (const fault of faults) console.error(fault);
    console.info(
      `${kills} kills during writes, ${killsAtStart} during the start, ${confirmed} writes had returned: ${
        faults.length === 0 ? 'all are there' : `${faults.length} faults`
      }`,
    );
    process.exitCode = faults.length > 0 ? 1 : 0;
  } finally {
    await server.close();
  }
}
