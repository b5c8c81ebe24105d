import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { formatClock } from '@/lib/time';
import { unsentInRangeQuery, type LocalReason, type ReportAnswer } from '@/reports/report-source';
import { CombinedReportPinDialog } from './CombinedReportPinDialog';
import { Button } from './ui/Button';
import { Notice } from './ui/Notice';
import { useReloadReports } from './use-report';

const LOCAL = 'Laporan dari data di tablet ini.';
const LOCAL_TEXTS = {
  kasir: LOCAL,
  tidak_tersambung: LOCAL,
  butuh_pin:
    'Laporan dari data di tablet ini. Masukkan PIN untuk membuka laporan gabungan semua perangkat outlet.',
  ditolak_pusat: 'Pusat tidak membuka laporan ini untuk akun Anda. Laporan dari data di tablet ini.',
  pusat_gagal: 'Pusat tidak terjangkau. Laporan dari data di tablet ini sampai sync terakhir.',
} as const satisfies Record<LocalReason, string>;

/** Where the figures come from: in small letters while all is well, as a bar when something can be done about it. */
export function ReportSourceBanner({
  hasil: answer,
  outletId,
}: {
  hasil: ReportAnswer<unknown> | undefined;
  outletId: string;
}) {
  const [isAsking, setAsking] = useState(false);
  const isCentral = answer?.sumber === 'pusat';
  const { data: unsent = 0 } = useQuery({
    ...unsentInRangeQuery(outletId, isCentral ? answer.rentang : { dari: '', sampai: '' }),
    enabled: isCentral && outletId !== '',
  });
  if (!answer) return null;
  if (answer.sumber === 'pusat') {
    const text = `Laporan gabungan semua perangkat outlet dari pusat, diperbarui pukul ${formatClock(new Date(answer.diperbarui))}.`;
    const late = answer.belumTerbaru ? ' Belum terbaru karena pusat sedang tidak terjangkau.' : '';
    const missing = unsent > 0 ? ` ${unsent} transaksi di tablet ini belum terkirim dan belum termasuk.` : '';
    return late || missing ? (
      <Notice tone="awas" action={late ? <ReloadButton /> : undefined}>
        {text}
        {late}
        {missing}
      </Notice>
    ) : (
      <p className="text-kecil text-tinta-2">{text}</p>
    );
  }
  if (answer.alasanLokal !== 'butuh_pin') {
    return <p className="text-kecil text-tinta-2">{LOCAL_TEXTS[answer.alasanLokal]}</p>;
  }
  return (
    <>
      <Notice
        action={
          <Button size="sedang" onClick={() => setAsking(true)}>
            Masukkan PIN
          </Button>
        }
      >
        {LOCAL_TEXTS.butuh_pin}
      </Notice>
      {isAsking && <CombinedReportPinDialog onClose={() => setAsking(false)} />}
    </>
  );
}

/** Only new figures may leave as a file. */
function ReloadButton() {
  const { save, busy } = useReloadReports();
  return (
    <Button size="sedang" className="text-tinta" busy={busy && 'Memuat…'} onClick={() => save()}>
      Muat ulang
    </Button>
  );
}
