import type { ReactNode } from 'react';
import { readJoiningQuestion, type JoiningQuestion } from '@/services/device/sold-samples';
import { Button } from './ui/Button';
import { ModalDialog } from './ui/ModalDialog';
import { Notice } from './ui/Notice';
import { usePendingQuestion } from './use-pending-question';

export interface JoiningAnswer {
  keepsSold: boolean;
}

/** Once before a tablet joins a business, and only where its sales wouldn't all go where its owner expects them. */
export function useJoiningQuestion(): {
  /** Null when its user would rather not join. */
  askBeforeJoining: () => Promise<JoiningAnswer | null>;
  joiningQuestion: ReactNode;
} {
  const { asked, ask, answer } = usePendingQuestion<JoiningQuestion, JoiningAnswer>();
  const askBeforeJoining = async () => {
    const question = await readJoiningQuestion();
    return question ? ask(question) : { keepsSold: false };
  };
  return { askBeforeJoining, joiningQuestion: asked && <JoiningDialog question={asked} answer={answer} /> };
}

interface Asked {
  question: JoiningQuestion;
  answer: (given: JoiningAnswer | null) => void;
}

function JoiningDialog({ question, answer }: Asked) {
  const { examples, soldExamples, leftBehind, restoredBills } = question;
  const hasSold = soldExamples > 0;
  const join = (keepsSold: boolean) => answer({ keepsSold });
  return (
    <ModalDialog
      stacked={hasSold}
      title="Sebelum tablet dihubungkan"
      onClose={() => answer(null)}
      footer={
        hasSold ? (
          <>
            <Button kind="aksi" onClick={() => join(true)}>
              Pertahankan yang sudah terjual
            </Button>
            <Button onClick={() => join(false)}>Hilangkan semua contoh</Button>
          </>
        ) : (
          <Button kind="aksi" onClick={() => join(false)}>
            Tetap hubungkan
          </Button>
        )
      }
    >
      {hasSold && (
        <p>
          Di kasir ada {examples} menu contoh, dan {soldExamples} di antaranya sudah terjual. Begitu tablet
          terhubung, menu contoh hilang dari kasir. Penjualannya tetap tercatat dan terkirim ke pusat.
        </p>
      )}
      {leftBehind.length > 0 && (
        <Notice tone="awas">
          Tablet terhubung untuk satu outlet saja.{' '}
          {leftBehind
            .map(({ outlet, bills }) => `${bills.toLocaleString('id-ID')} nota ${outlet}`)
            .join(' dan ')}{' '}
          tetap di tablet ini: tidak terkirim ke pusat dan tidak tampil lagi di Riwayat. Bila masih
          diperlukan, ekspor dulu: pindah ke outlet itu lewat Kelola Outlet, lalu buka Laporan.
        </Notice>
      )}
      {restoredBills > 0 && (
        <Notice tone="awas">
          Data tablet ini berasal dari cadangan, dan {restoredBills.toLocaleString('id-ID')} notanya pindah ke
          outlet yang dihubungkan. Bila tablet asalnya masih dipakai di outlet lain, jangan lanjutkan: pakai
          Reset Penuh Tablet dulu di menu Koneksi Sync. Menu dan staf usaha datang dari pusat.
        </Notice>
      )}
    </ModalDialog>
  );
}
