/** A paid bill, as files tell of it. */
export interface OrderExportRow {
  id: string;
  nomor: string;
  tanggal: string;
  jam: string;
  kasir: string;
  order_type: string;
  meja: string;
  pelanggan: string;
  price_level: string;
  subtotal: number;
  diskon: number;
  diskon_loyalty: number;
  service: number;
  pajak: number;
  pembulatan: number;
  ongkir: number;
  total: number;
  /** Without tax and delivery fee. */
  pendapatan_usaha: number;
  metode: string;
  nama_metode: string;
  jenis_pajak: string;
  tarif_pajak: number;
  tarif_service: number;
  mode_harga: string;
  hpp: number;
  punya_barang: number;
  dp: number;
  retur: number;
}

/** A sold line of such a bill. */
export interface ItemExportRow {
  nomor: string;
  tanggal: string;
  jam: string;
  nama: string;
  varian: string;
  kategori: string;
  merek: string;
  qty: number;
  satuan: string;
  harga: number;
  subtotal: number;
  diskon: number;
  catatan: string;
}
