import { formatFileSize } from '@/lib/file-size';

/** The sentence is for people, once nothing more could give way by itself. */
export class NoRoomForBackup extends Error {
  override readonly name = 'NoRoomForBackup';
  constructor(
    cause: unknown,
    /** In bytes. */
    readonly needed: number,
  ) {
    super(
      `Penyimpanan tablet tidak cukup untuk membuat cadangan: dibutuhkan ${formatFileSize(needed)} kosong. Hapus cadangan lama di menu Backup & Restore, atau foto, video, dan aplikasi yang tidak dipakai, lalu coba lagi.`,
      { cause },
    );
  }
}
