import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { messageOf } from '@/lib/message-of';
import {
  lupakanPenolakanPin,
  mintaTokenLaporan,
  pesanMintaToken,
  pinBelumDiPusat,
} from '@/services/device/token-laporan.service';
import { useAuthStore } from '@/stores/auth.store';
import { CreateCentralPinForm, ForgotPinLink, UnknownAccountNotice } from './CentralPin';
import { Button } from './ui/Button';
import { ModalDialog } from './ui/ModalDialog';
import { PinPad } from './ui/PinPad';

const MIN_DIGITS = 4;

/** Proves to the central server who asks, so that it opens the reports of all devices for half an hour. */
export function CombinedReportPinDialog({ onClose }: { onClose: () => void }) {
  const user = useAuthStore((state) => state.currentUser);
  const [pin, setPin] = useState('');
  const [error, setError] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [refusal, setRefusal] = useState<'pin_belum_pusat' | 'akun_tak_dikenal' | null>(null);
  const { data: lacksPin } = useQuery({
    queryKey: ['pin-belum-di-pusat', user?.id],
    queryFn: () => pinBelumDiPusat(user!.id).catch(() => false),
    enabled: user !== null,
  });
  const mode = refusal ?? (lacksPin && pin === '' && !isBusy ? 'pin_belum_pusat' : null);

  const submit = async (typed: string) => {
    if (isBusy || !user) return;
    if (typed.length < MIN_DIGITS) return setError('PIN minimal 4 digit.');
    setError('');
    setBusy(true);
    try {
      const outcome = await mintaTokenLaporan(user.id, typed);
      if (outcome === 'ok') {
        lupakanPenolakanPin(user.id);
        return onClose();
      }
      setPin('');
      if (outcome === 'pin_belum_pusat' || outcome === 'akun_tak_dikenal') setRefusal(outcome);
      else setError(pesanMintaToken(outcome, user.role));
    } catch (failure) {
      setError(messageOf(failure));
    } finally {
      setBusy(false);
    }
  };
  return (
    <ModalDialog
      role="dialog"
      title="Laporan gabungan"
      message="Masukkan PIN Anda. Sesudah PIN diperiksa pusat, laporan semua perangkat outlet bisa dibuka selama 30 menit."
      closeLabel="Tutup"
      busy={isBusy}
      onClose={onClose}
      beside={
        mode === null && (
          <>
            <PinPad
              value={pin}
              disabled={isBusy}
              error={error}
              onChange={(next) => {
                setError('');
                setPin(next);
              }}
              onSubmit={(full) => void submit(full)}
            />
            <ForgotPinLink />
          </>
        )
      }
      footer={
        mode === null && (
          <Button
            kind="aksi"
            disabled={pin.length < MIN_DIGITS}
            busy={isBusy && 'Memeriksa...'}
            onClick={() => void submit(pin)}
          >
            Buka
          </Button>
        )
      }
    >
      {mode === 'pin_belum_pusat' && user && (
        <CreateCentralPinForm
          userId={user.id}
          peran={user.role}
          onDone={(created) => {
            setRefusal(null);
            void submit(created);
          }}
        />
      )}
      {mode === 'akun_tak_dikenal' && <UnknownAccountNotice />}
    </ModalDialog>
  );
}
