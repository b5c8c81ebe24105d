import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { messageOf } from '@/lib/message-of';
import { normalisePhoneForWhatsApp, whatsAppLink } from '@/lib/order/whatsapp-receipt';
import { openExternalLink } from '@/lib/web/external-link';
import {
  buildReceiptWhatsAppMessage,
  logReceiptSent,
  type ReceiptShareInfo,
} from '@/services/printing/receipt-share';
import { FormSheet } from './ui/FormSheet';
import { TextField } from './ui/TextField';

/** The receipt as a message, to the guest's number or to a contact that is chosen in WhatsApp. */
export function WhatsAppReceiptDialog({
  info,
  isResend,
  actorId,
  onClose,
}: {
  info: ReceiptShareInfo;
  isResend: boolean;
  actorId: string | null;
  onClose: () => void;
}) {
  const [phone, setPhone] = useState(() => asTyped(info.nomorPelanggan));
  const number = normalisePhoneForWhatsApp(phone);
  const isUnknown = phone.trim() !== '' && !number;
  const { data: message, error } = useQuery({
    queryKey: ['pesan-struk', info],
    queryFn: () => buildReceiptWhatsAppMessage(info),
  });
  const send = () => {
    openExternalLink(whatsAppLink(number, message!));
    logReceiptSent(info.orderId, info.nomorNota, 'whatsapp', actorId, isResend);
    onClose();
  };
  return (
    <FormSheet
      size="small"
      title="Kirim struk lewat WhatsApp"
      saveLabel="Buka WhatsApp"
      disabled={!message || isUnknown}
      saving={{ save: send, busy: false, error: null }}
      onClose={onClose}
    >
      <TextField
        type="tel"
        inputMode="tel"
        autoComplete="off"
        label="Nomor WhatsApp pelanggan"
        example="0812 3456 7890"
        value={phone}
        onChange={setPhone}
        error={
          isUnknown
            ? 'Nomor ini tidak dikenali. Periksa lagi, atau kosongkan untuk memilih kontak di WhatsApp.'
            : null
        }
        hint="Kosongkan untuk memilih kontak langsung di WhatsApp."
      />
      <div>
        <p className="mb-1 text-label text-tinta-2">Pesan yang dikirim</p>
        {error ? (
          <p role="alert" className="text-label text-bahaya">
            {messageOf(error)}
          </p>
        ) : (
          <p className="max-h-60 overflow-auto rounded-tombol bg-baki p-3 text-kecil whitespace-pre-wrap">
            {message ?? 'Menyiapkan pesan…'}
          </p>
        )}
      </div>
    </FormSheet>
  );
}

/** Numbers of this country as people write them. */
function asTyped(number: string | null): string {
  if (!number) return '';
  return number.startsWith('62') ? `0${number.slice(2)}` : `+${number}`;
}
