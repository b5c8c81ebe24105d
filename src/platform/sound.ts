import chimeUrl from './pesanan-suara.wav?url';

const LATE_MS = 1000;
let context: AudioContext | undefined;
let chime: Promise<AudioBuffer> | undefined;

/** Calls staff, loud enough for a kitchen. Silent until the person has touched the screen once. */
export async function playChime(): Promise<void> {
  context ??= new AudioContext();
  // Before the first touch this waits for it; what was due meanwhile must not ring all at once then.
  const due = Date.now();
  if (context.state !== 'running') await context.resume();
  if (Date.now() - due > LATE_MS) return;
  const sound = context.createBufferSource();
  sound.connect(context.destination);
  try {
    chime ??= loadChime(context);
    sound.buffer = await chime;
    sound.start();
  } catch {
    chime = undefined;
    playTones(context);
  }
}

async function loadChime(player: AudioContext): Promise<AudioBuffer> {
  const file = await fetch(chimeUrl);
  return player.decodeAudioData(await file.arrayBuffer());
}

/** Where the sound can't be had. */
function playTones(player: AudioContext): void {
  const start = player.currentTime;
  for (const [index, frequency] of [880, 1318].entries()) {
    const tone = player.createOscillator();
    const volume = player.createGain();
    const at = start + index * 0.18;
    tone.frequency.value = frequency;
    volume.gain.setValueAtTime(0.4, at);
    volume.gain.exponentialRampToValueAtTime(0.001, at + 0.4);
    tone.connect(volume).connect(player.destination);
    tone.start(at);
    tone.stop(at + 0.4);
  }
}
