import { GalatTidakTersedia } from './availability';

export type PushPermission = 'granted' | 'denied' | 'prompt';

export interface PushMessage {
  title?: string;
  body?: string;
  data: Record<string, string>;
}

/** Messages that reach the tablet while the app is closed. Only the native shell has them. */
export interface PushMessages {
  tersedia: boolean;
  createChannel: (channel: { id: string; name: string; description: string }) => Promise<void>;
  checkPermission: () => Promise<PushPermission>;
  requestPermission: () => Promise<PushPermission>;
  /** Asks for the device's address; it arrives through `onToken` or `onTokenError`. */
  register: () => Promise<void>;
  listen: (listeners: {
    onToken: (token: string) => void;
    onTokenError: (message: string) => void;
    onMessage: (message: PushMessage) => void;
    onOpened: (message: PushMessage) => void;
  }) => Promise<void>;
}

const unavailable = () => Promise.reject(new GalatTidakTersedia('Notifikasi hanya ada di aplikasi Android.'));

export let pushMessages: PushMessages = {
  tersedia: false,
  createChannel: unavailable,
  checkPermission: unavailable,
  requestPermission: unavailable,
  register: unavailable,
  listen: unavailable,
};

/** The native shell brings its own service; so do the tests. */
export function setPushMessages(service: PushMessages): void {
  pushMessages = service;
}
