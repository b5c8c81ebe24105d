import { useQuery } from '@tanstack/react-query';
import { QrCode } from 'lucide-react';
import { useState } from 'react';
import { sessionBillsQuery } from '@/arena/games.queries';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Screen } from '@/components/ui/Screen';
import { useViewport } from '@/components/use-viewport';
import type { ArenaMap, ArenaSession, ArenaUnit } from '@/lib/arena/records';
import { nounInSentence } from '@/lib/arena/unit-names';
import { formatWibClock } from '@/lib/time';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import { CafeDebtNotice } from './CafeDebtNotice';
import { FinishGame } from './FinishGame';
import type { Hall } from './hall-clock';
import { RentPanel } from './RentPanel';
import { SessionCafe } from './SessionCafe';
import { SessionCommands } from './SessionCommands';
import { UnitQrSheet } from './UnitQrSheet';

export interface SessionProps {
  unit: ArenaUnit;
  session: ArenaSession;
  map: ArenaMap;
  hall: Hall;
  /** "meja", as it reads within a sentence. */
  noun: string;
  openBill: OpenCentralBill;
  onClose: () => void;
}

/** One running game: its time, what it costs so far, what its players eat, and all that can be done with it. */
export function SessionScreen({
  isEnding,
  onFinish,
  ...given
}: Omit<SessionProps, 'session' | 'noun'> & { isEnding: boolean; onFinish: () => Promise<void> }) {
  const { unit, map, onClose } = given;
  const session = unit.sesi!;
  const noun = nounInSentence(map.sebutan_unit) || 'meja';
  const props: SessionProps = { ...given, session, noun };
  const { isLargeTablet, isPhone } = useViewport();
  const [showsQr, setShowsQr] = useState(false);
  // The rent's bill, which arrives at the end, would be added to the rent that is still shown.
  const bills = useQuery({ ...sessionBillsQuery(session.id), enabled: !isEnding });
  const isPaidAhead = session.cara === 'paket' && bills.data?.some(({ isRent }) => isRent) === false;
  const mayOrder = map.qr_pesan_menu !== false;
  const code = mayOrder ? unit.kode_akses : undefined;
  const openQr = () => setShowsQr(true);
  const finish = <FinishGame {...props} bills={bills.data} onFinish={onFinish} />;
  return (
    <Screen
      wide
      back={onClose}
      title={[session.unit_nama, session.tamu_nama].filter(Boolean).join(' · ')}
      subtitle={`Main mulai ${formatWibClock(session.mulai)}`}
      aside={
        unit.kode_qr &&
        (isPhone ? (
          <IconButton
            label={`QR ${noun}`}
            icon={<QrCode />}
            className="bg-kertas inset-ring inset-ring-garis-kuat inset-shadow-tuts"
            onClick={openQr}
          />
        ) : (
          <Button size="sedang" icon={<QrCode className="size-5.5" aria-hidden />} onClick={openQr}>
            QR {noun}
            {code && ` · ${code}`}
          </Button>
        ))
      }
      footer={!isLargeTablet && finish}
    >
      <QueryView query={bills} loading={null} />
      <div className="grid flex-1 content-start gap-3 lebar:content-stretch lebar:grid-cols-[minmax(0,1fr)_480px]">
        <RentPanel {...props} bills={bills.data ?? []} />
        <div className="flex min-w-0 flex-col gap-3">
          <div className="max-lebar:order-2">
            <SessionCafe {...props} />
          </div>
          <div className="flex flex-col gap-3 lebar:mt-auto">
            <CafeDebtNotice session={session} />
            <SessionCommands {...props} isPaidAhead={isPaidAhead} />
            {isLargeTablet && finish}
          </div>
        </div>
      </div>
      {showsQr && (
        <UnitQrSheet
          unit={unit}
          noun={map.sebutan_unit || 'Meja'}
          mayOrder={mayOrder}
          onClose={() => setShowsQr(false)}
        />
      )}
    </Screen>
  );
}
