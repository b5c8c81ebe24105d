import { camera } from '@/platform/camera';
import { pickPicture } from '@/platform/pick';

/** Amounts and reference numbers must be readable. */
const SHARP = 1920;

/**
 * On phones and tablets. While their own camera app is in front, Android may throw the page away, and with it the sale
 * that the photo is for.
 */
export const takesPhotosInPage = () => camera.seesPapers;

export const showPhotoCamera = (video: HTMLVideoElement, until: AbortSignal) =>
  camera.show(video, until, SHARP);

/** The device's own camera app, on a PC the choice of a file. */
export const takePhotoOutside = () => pickPicture('camera');
