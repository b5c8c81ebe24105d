export interface ServerTime {
  time: Date;
  hasZone: boolean;
}

const TIME = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d)(:\d\d)?(?:\.(\d+))? ?(Z|[+-]\d\d)?(?::?(\d\d))?$/i;

/**
 * A time in whatever form a server writes it; without a zone it is UTC. Parts of a millisecond count as a whole one:
 * what goes back mustn't be older than the server's own copy.
 */
export function readServerTime(text: string): ServerTime | null {
  const [, day, clock, seconds = ':00', fraction = '', zone, minutes = '00'] = TIME.exec(text) ?? [];
  const offset = zone && zone.length > 1 ? `${zone}:${minutes}` : 'Z';
  const at = Date.parse(`${day}T${clock}${seconds}.${fraction.slice(0, 3).padEnd(3, '0')}${offset}`);
  if (Number.isNaN(at)) return null;
  const rest = Number(fraction.slice(3)) > 0 ? 1 : 0;
  return { time: new Date(at + rest), hasZone: zone !== undefined };
}
