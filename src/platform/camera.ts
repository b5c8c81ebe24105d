import { GalatTidakTersedia } from './availability';

export interface CameraStream {
  stream: MediaStream;
  stop: () => void;
}

/** The live picture of the camera at the back, for reading codes. */
export const camera = {
  get tersedia(): boolean {
    return 'mediaDevices' in navigator;
  },
  async open(): Promise<CameraStream> {
    if (!camera.tersedia) throw new GalatTidakTersedia('Kamera tidak bisa dipakai di perangkat ini.');
    const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
    return { stream, stop: () => stream.getTracks().forEach((track) => track.stop()) };
  },
};
