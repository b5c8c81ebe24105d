import type { ReactNode } from 'react';

/** A QR code, black on white in both themes. Until it is there its place is kept, so that nothing moves once it comes. */
export function QrPlace({
  picture,
  alt,
  className = 'size-64 tegak:pendek:size-48',
  children,
}: {
  picture: string | null | undefined;
  alt: string;
  /** Its size, and where it stands. */
  className?: string;
  /** What is said there instead. */
  children: ReactNode;
}) {
  const place = `shrink-0 rounded-kartu ${className}`;
  return picture ? (
    <img src={picture} alt={alt} className={`${place} bg-alas-kode p-3 tegak:pendek:p-1`} />
  ) : (
    <div
      className={`${place} flex items-center justify-center bg-baki p-3 text-center text-label text-tinta-2`}
    >
      {children}
    </div>
  );
}
