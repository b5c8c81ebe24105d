import { GalatTidakTersedia } from './availability';

export type PushPermission = 'granted' | 'denied' | 'prompt';

export interface PushMessage {
  title?: string;
  body?: string;
  data: Record<string, string>;
}

/** How messages of one kind announce themselves. */
export interface PushChannel {
  id: string;
  name: string;
  description: string;
  /** 5 is the highest. */
  importance: 1 | 2 | 3 | 4 | 5;
  /** 1 also shows the message on the lock screen. */
  visibility: -1 | 0 | 1;
  /** The name of a sound that comes with the native app. */
  sound: string;
  vibration: boolean;
  lights: boolean;
  lightColor: string;
}

/** Messages that reach the tablet while the app is closed. Only the native shell has them. */
export interface PushMessages {
  tersedia: boolean;
  createChannel: (channel: PushChannel) => Promise<void>;
  deleteChannel: (id: string) => Promise<void>;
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
  deleteChannel: unavailable,
  checkPermission: unavailable,
  requestPermission: unavailable,
  register: unavailable,
  listen: unavailable,
};

/** The native shell brings its own service; so do the tests. */
export function setPushMessages(service: PushMessages): void {
  pushMessages = service;
}
