import { GalatTidakTersedia } from './availability';

/** The camera at the back. */
export const camera = {
  get tersedia(): boolean {
    return 'mediaDevices' in navigator;
  },
  /** On a PC it looks at whoever sits there. */
  get seesPapers(): boolean {
    return camera.tersedia && matchMedia('(pointer: coarse)').matches;
  },
  /** Shows its live picture in the element until the signal comes. */
  async show(video: HTMLVideoElement, until: AbortSignal, width?: number): Promise<void> {
    if (!camera.tersedia) throw new GalatTidakTersedia('Kamera tidak bisa dipakai di perangkat ini.');
    const stream = await navigator.mediaDevices.getUserMedia({
      video: { facingMode: 'environment', ...(width && { width: { ideal: width } }) },
    });
    const stop = () => stream.getTracks().forEach((track) => track.stop());
    // Closed while the person was still asked for the camera.
    if (until.aborted) return stop();
    until.addEventListener('abort', stop);
    video.srcObject = stream;
    await video.play();
  },
};
