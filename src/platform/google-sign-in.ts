export interface GoogleAccount {
  idToken?: string;
  email?: string;
  nama?: string;
}

/** Lets a person choose one of the device's Google accounts. Only the native shell can. */
export interface GoogleSignIn {
  tersedia: boolean;
  /** Fails with a `code`: "batal" when the person closed the list, "tanpa_akun" when it would have been empty. */
  masuk: (request: { clientId: string }) => Promise<GoogleAccount>;
}

export let googleSignIn: GoogleSignIn = { tersedia: false, masuk: async () => ({}) };

/** The native shell brings its own; so do the tests. */
export function setGoogleSignIn(replacement: GoogleSignIn): void {
  googleSignIn = replacement;
}
