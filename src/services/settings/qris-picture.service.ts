import { readServerConnection } from '@/services/central/server-connection';
import { alamatServerSah } from '@/services/central/server-address';
import type { Tables } from '@/db/rows';
import { decodeQrFromImage } from '@/lib/money/gambar-qris';
import { parseStaticQris, type AcceptedQris, type QrisPayload } from '@/lib/money/qris';
import { denganBatasWaktu } from '@/lib/web/ambil-berbatas';
import { newId } from '@/lib/uuid';
import { files } from '@/platform/files';
import { pickPicture } from '@/platform/pick';
import { readPaymentProof } from '@/lib/stored-picture';
import { cacheServerImage } from './server-pictures';
import { updateOutletSettings, type OutletChanges } from './outlet-settings.service';

type Outlet = Tables['outlets'];
export type QrisSource = 'tablet' | 'dasbor';

export interface QrisImage {
  src: string;
  /** Where the code in the picture can be read: not in one that the server still has to send. */
  lokal: boolean;
  kunci: string;
  asal: QrisSource;
}

const COPY_MS = 10_000;
const NOT_ON_DEVICE =
  'Gambar QRIS belum tersimpan di perangkat ini. Sambungkan internet lalu sinkronkan dulu.';
const FILE_GONE = 'Berkas gambar QRIS di tablet ini tidak ditemukan. Unggah ulang gambar QRIS dari penerbit.';
const UNREADABLE =
  'QR di gambar tidak terbaca. Foto ulang lebih dekat, terang dan tegak lurus, atau unggah tangkapan layar QRIS dari aplikasi merchant.';

/** Reading a photo takes long: each is read once. */
const readings = new Map<string, AcceptedQris>();

/** Lets somebody choose the outlet's QRIS picture for this tablet. False when nothing was chosen. */
export async function uploadQrisImage(outletId: string): Promise<boolean> {
  const picture = await pickPicture();
  if (!picture) return false;
  const path = `qris/${outletId}/${newId()}.jpg`;
  await files.write('app', path, picture);
  await updateOutletSettings(outletId, { qris_image_path: path });
  return true;
}

/** A linked tablet shows the picture that all tablets of the outlet share, any other its own. */
export async function resolveQrisImage(outlet: Outlet): Promise<QrisImage | null> {
  const path = outlet.qris_image_url;
  if (!path) return ownPicture(outlet.qris_image_path);
  const { tersambung: isLinked } = await readServerConnection();
  const sources = [() => ownPicture(outlet.qris_image_path), () => sharedPicture(path)];
  for (const find of isLinked ? sources.toReversed() : sources) {
    const image = await find();
    if (image) return image;
  }
  const server = await alamatServerSah();
  if (!server) return null;
  const src = `${server}/${path.replace(/^\//, '')}`;
  return { src, lokal: false, kunci: `dasbor|${path}`, asal: 'dasbor' };
}

/** What the code in a picture says, or why it can't be used. */
export async function validateQrisImage(image: QrisImage): Promise<QrisPayload> {
  if (!image.lokal) return { ok: false, alasan: NOT_ON_DEVICE };
  const known = readings.get(image.kunci);
  if (known) return known;
  const text = await decodeQrFromImage(image.src);
  const reading: QrisPayload = text ? parseStaticQris(text) : { ok: false, alasan: UNREADABLE };
  if (reading.ok) readings.set(image.kunci, reading);
  return reading;
}

/** Why no picture was found, though the outlet has one. */
export function qrisImageMissingMessage(outlet: Outlet): string {
  return outlet.qris_image_path && !outlet.qris_image_url ? FILE_GONE : NOT_ON_DEVICE;
}

type MerchantFields = Pick<OutletChanges, 'qris_merchant_name' | 'qris_nmid' | 'qris_merchant_city'>;

/** The merchant as the outlet stores it: from the picture where that decides, else as it was or was typed. */
export function pickQrisMerchantFields(
  reading: QrisPayload | null,
  source: QrisSource | null,
  outlet: Outlet,
  typed: { nama: string; nmid: string; kota: string },
): Required<MerchantFields> {
  if (!reading?.ok) return merchantFields(typed.nama, typed.nmid, typed.kota);
  if (preferPictureMerchantFields(source, outlet)) {
    return merchantFields(reading.nama, reading.nmid.slice(0, 50), reading.kota.slice(0, 50));
  }
  return merchantFields(outlet.qris_merchant_name, outlet.qris_nmid, outlet.qris_merchant_city);
}

/** A tablet's own upload leaves alone what came complete with the dashboard's picture. */
export function preferPictureMerchantFields(source: QrisSource | null, outlet: Outlet): boolean {
  if (source !== 'tablet') return source === 'dasbor';
  const stored = [outlet.qris_nmid, outlet.qris_merchant_name, outlet.qris_merchant_city];
  return !outlet.qris_image_url || stored.some((text) => !text?.trim());
}

async function ownPicture(path: string | null): Promise<QrisImage | null> {
  const src = await readPaymentProof(path);
  if (!src) return null;
  return { src, lokal: true, kunci: `tablet|${await fingerprint(src)}`, asal: 'tablet' };
}

/** The copy that the sync has brought. A guest who waits to pay waits no longer than this for a missing one. */
async function sharedPicture(path: string): Promise<QrisImage | null> {
  const copy = await denganBatasWaktu(cacheServerImage(path), COPY_MS, 'gambar QRIS').catch(() => null);
  const src = await readPaymentProof(copy);
  return src ? { lokal: true, src, kunci: `dasbor|${path}`, asal: 'dasbor' } : null;
}

async function fingerprint(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

function merchantFields(name: string | null, nmid: string | null, city: string | null) {
  return {
    qris_merchant_name: name || null,
    qris_nmid: nmid || null,
    qris_merchant_city: city || null,
  };
}
