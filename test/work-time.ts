/** From now on, in milliseconds that the processor worked for this process: others can't lengthen them. */
export function startWork(): () => number {
  const start = process.cpuUsage();
  return () => {
    const { user, system } = process.cpuUsage(start);
    return (user + system) / 1000;
  };
}
