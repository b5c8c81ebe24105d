const LATE_MS = 1000;
let context: AudioContext | undefined;

/** Two short tones, heard over a kitchen. Silent until the person has touched the screen once. */
export async function playChime(): Promise<void> {
  context ??= new AudioContext();
  // Before the first touch this waits for it; what was due meanwhile must not ring all at once then.
  const due = Date.now();
  if (context.state !== 'running') await context.resume();
  if (Date.now() - due > LATE_MS) return;
  const start = context.currentTime;
  for (const [index, frequency] of [880, 1318].entries()) {
    const tone = context.createOscillator();
    const volume = context.createGain();
    const at = start + index * 0.18;
    tone.frequency.value = frequency;
    volume.gain.setValueAtTime(0.4, at);
    volume.gain.exponentialRampToValueAtTime(0.001, at + 0.4);
    tone.connect(volume).connect(context.destination);
    tone.start(at);
    tone.stop(at + 0.4);
  }
}
