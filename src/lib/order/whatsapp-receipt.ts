export interface WhatsAppReceipt {
  namaUsaha: string;
  nomorNota: string;
  /** Formatted as on the receipt. */
  totalDibayar: string;
  labelBayar: string;
  url: string | null;
  /** The plain receipt, for a message without a link. */
  teksStruk: string | null;
}

export function buildWhatsAppReceiptText(receipt: WhatsAppReceipt): string {
  const { namaUsaha, nomorNota, totalDibayar, labelBayar, url, teksStruk } = receipt;
  const thanks = `Terima kasih sudah berbelanja di *${namaUsaha}*.`;
  if (!url && teksStruk) {
    // The fixed-width block keeps the receipt's columns in line.
    return `${thanks} Berikut struk belanja Anda:\n\n\`\`\`\n${teksStruk.replace(/\n+$/, '')}\n\`\`\``;
  }
  const summary = [thanks, '', `No. nota: ${nomorNota}`, `Total: ${totalDibayar}`, `Bayar: ${labelBayar}`];
  return [...summary, ...(url ? ['', 'Struk lengkap:', url] : [])].join('\n');
}

/** The international number as digits, or none for what can't be one. */
export function normalisePhoneForWhatsApp(typed: string | null | undefined): string | null {
  const text = typed?.trim() ?? '';
  let digits = text.replace(/\D/g, '');
  if (!text.startsWith('+')) {
    if (digits.startsWith('0')) digits = `62${digits.replace(/^0+/, '')}`;
    else if (digits.startsWith('8')) digits = `62${digits}`;
  }
  digits = digits.replace(/^620/, '62');
  return digits.length >= 10 && digits.length <= 15 ? digits : null;
}

/** Without a number WhatsApp lets the user choose a contact. */
export function whatsAppLink(phone: string | null, message: string): string {
  return `https://wa.me/${phone ?? ''}?text=${encodeURIComponent(message)}`;
}
