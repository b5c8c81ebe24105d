/*
 * Holds the values of the staff form and the rules they must meet before saving. The check goes
 * through the fields in a fixed order and returns one message, or null when all is well.
 */
import type { Role } from '@/lib/people/hak-akses';
import { NEW_PASSWORD_MIN_LENGTH } from '@/services/accounts/staff.service';

export interface StaffFormValues {
  name: string;
  email: string;
  role: Role;
  password: string;
  passwordRepeated: string;
  pin: string;
  pinRepeated: string;
}

/** The first thing that is missing or wrong. On an existing account empty secrets stay as they are. */
export function staffFormProblem(form: StaffFormValues, isNew: boolean, isProven: boolean): string | null {
  if (!form.name.trim()) return 'Nama wajib diisi.';
  if (!form.email.trim()) return 'Email wajib diisi.';
  if (isNew && !form.password) return 'Password wajib diisi saat membuat akun baru.';
  // Reached with an empty password only on an existing account. A repetition typed without a
  // password is then ignored.
  if (form.password) {
    if (form.password.length < NEW_PASSWORD_MIN_LENGTH) {
      return `Password minimal ${NEW_PASSWORD_MIN_LENGTH} karakter.`;
    }
    if (form.password !== form.passwordRepeated) {
      return isNew ? 'Password dan konfirmasi tidak cocok.' : 'Password tidak cocok.';
    }
  }
  if (isNew && !form.pin) return 'PIN wajib diisi saat membuat akun baru.';
  if (form.pin) {
    if (form.pin.length !== 6) return 'PIN harus tepat 6 angka.';
    if (form.pin !== form.pinRepeated) return isNew ? 'PIN dan konfirmasi tidak cocok.' : 'PIN tidak cocok.';
    // Asked for only when a PIN was typed, so other edits need no proof.
    if (!isProven) return 'Ketik PIN atau sandi Anda untuk mengesahkan PIN baru.';
  }
  return null;
}
