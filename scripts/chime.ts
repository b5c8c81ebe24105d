import { writeFileSync } from 'node:fs';

const FILE = 'src/platform/pesanan-suara.wav';
const SAMPLES_A_SECOND = 22_050;
const SECONDS = 1.2;
/** Rising, and in the range that ears hear best over a kitchen's hum. */
const STRIKES = [
  { at: 0, pitch: 1047 },
  { at: 0.14, pitch: 1319 },
  { at: 0.28, pitch: 1568 },
  { at: 0.42, pitch: 2093 },
];
/** What makes a bell of a tone: how much higher, how loud, and how fast it dies away. */
const PARTIALS = [
  { ratio: 1, loudness: 1, fading: 5 },
  { ratio: 2.01, loudness: 0.5, fading: 8 },
  { ratio: 3.02, loudness: 0.25, fading: 14 },
];
const ATTACK_S = 0.004;
const END_S = 0.1;
/** How far the loudest parts are pressed together, which carries further at the same height, but buzzes beyond 1. */
const PRESSURE = 0.8;
const HEIGHT = 0.95;

/** Writes the sound that calls staff to an order from outside. */
export default function chime(): void {
  const heights = Array.from({ length: Math.round(SECONDS * SAMPLES_A_SECOND) }, (_, index) =>
    Math.tanh(PRESSURE * heightAt(index / SAMPLES_A_SECOND)),
  );
  const highest = heights.reduce((most, height) => Math.max(most, Math.abs(height)), 0);
  const samples = Int16Array.from(heights, (height) => (height / highest) * HEIGHT * 32_767);
  writeFileSync(FILE, waveFile(samples));
  console.info(`${FILE}: ${SECONDS} s, ${Math.round(samples.byteLength / 1024)} KB`);
}

function heightAt(time: number): number {
  const left = Math.min(1, (SECONDS - time) / END_S);
  return STRIKES.filter(({ at }) => at <= time).reduce((sum, { at, pitch }) => {
    const since = time - at;
    const tones = PARTIALS.map(
      ({ ratio, loudness, fading }) =>
        loudness * Math.exp(-fading * since) * Math.sin(2 * Math.PI * pitch * ratio * since),
    );
    return sum + left * Math.min(1, since / ATTACK_S) * tones.reduce((all, tone) => all + tone, 0);
  }, 0);
}

/** One channel of 16 bits, uncompressed: every device plays it. */
function waveFile(samples: Int16Array): Buffer {
  const head = Buffer.alloc(44);
  head.write('RIFF', 0);
  head.writeUInt32LE(36 + samples.byteLength, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(SAMPLES_A_SECOND, 24);
  head.writeUInt32LE(SAMPLES_A_SECOND * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(samples.byteLength, 40);
  return Buffer.concat([head, Buffer.from(samples.buffer)]);
}
