/*
 * Edits the look of the outlet's receipts as a draft laid over what is stored. Edits gather in
 * changes, and look, the stored values with those on top, feeds the fields, the preview and the
 * save. Saving writes the look, asks for a sync, reads the store again and only then empties the
 * draft. A reset takes the same path with the default look. On a linked tablet the fields are
 * locked, while the preview and the logo upload stay open.
 */
import { useQuery } from '@tanstack/react-query';
import { Eye } from 'lucide-react';
import { useState } from 'react';
import { QueryView, type Reading } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { SaveBar } from '@/components/ui/SaveBar';
import { Screen } from '@/components/ui/Screen';
import { hasChanges } from '@/lib/changed-fields';
import { pathOf } from '@/lib/shell/screens';
import { picuSinkronSegera } from '@/lib/sync-request';
import { useSettingsSave } from '@/pages/settings/use-settings-save';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import {
  PESAN_OUTLET_DARI_DASHBOARD,
  updateOutletSettings,
} from '@/services/settings/outlet-settings.service';
import { useAppStore } from '@/stores/app.store';
import { LogoPanel, useLogoPicture } from './LogoPanel';
import { LookFields } from './LookFields';
import { DEFAULT_LOOK, lookChanges, previewText, type Outlet, type ReceiptLook } from './receipt-look';

/** How the outlet's receipts look. A linked tablet shows what the dashboard has set. */
export function ReceiptBrandingPage() {
  const outlet = useAppStore((state) => state.outlet);
  const link = useQuery(serverConnectedQuery);
  // Returning here keeps the editor's hooks in a component of their own, where the outlet is sure
  // to exist.
  if (!outlet) return null;
  return <ReceiptBranding outlet={outlet} link={link} />;
}

function ReceiptBranding({ outlet, link }: { outlet: Outlet; link: Reading<boolean | undefined> }) {
  const isLinked = link.data;
  // Only what was changed here, so that a sync or an upload meanwhile takes nothing away.
  const [changes, setChanges] = useState<Partial<ReceiptLook>>({});
  // A single step, so the preview and the reset question can't be open together.
  const [step, setStep] = useState<'edit' | 'preview' | 'reset'>('edit');
  // The keys of DEFAULT_LOOK decide which outlet columns belong to the look. A column that isn't
  // among them is not read from the outlet here.
  const stored = Object.fromEntries(
    Object.keys(DEFAULT_LOOK).map((column) => [column, outlet[column as keyof ReceiptLook]]),
  ) as ReceiptLook;
  // Edits must come last to win. With tagline A and title B stored, changing the title to C gives
  // A and C; if a sync then stores tagline D, the look is D and C.
  const look = { ...stored, ...changes };
  // The order matters: emptying the draft before the store is read again would make the fields
  // jump back to the old values. If a step throws, the draft stays and can be saved again.
  const store = async (next: ReceiptLook) => {
    await updateOutletSettings(outlet.id, lookChanges(next), outlet);
    // Not awaited, so the save goes on without the outcome of the sync.
    picuSinkronSegera();
    await useAppStore.getState().hydrateFromDb();
    setChanges({});
  };
  const saving = useSettingsSave(() => store(look), 'Pengaturan struk disimpan.');
  // The fields begin anew with what is stored then, the choice of a title of one's own included.
  const [resets, setResets] = useState(0);
  // Writes the defaults without passing them through the draft, and store drops any unsaved edits.
  // The count rises only after success; as the key of LookFields it makes React mount the fields
  // anew.
  const resetting = useSettingsSave(async () => {
    await store(DEFAULT_LOOK);
    setResets((count) => count + 1);
  }, 'Pengaturan struk disimpan.');
  // An unknown link counts as locked, so nothing can be edited until the answer is a definite
  // false. The notice about the dashboard needs a definite true and stays away until then.
  const isLocked = isLinked !== false;
  const edit = () => setStep('edit');
  return (
    <Screen
      back={pathOf('printers')}
      aside={
        <Button
          size="sedang"
          icon={<Eye className="size-5 shrink-0" aria-hidden />}
          onClick={() => setStep('preview')}
        >
          Preview
        </Button>
      }
      footer={
        <SaveBar
          {...saving}
          error={saving.error ?? resetting.error}
          saved={saving.saved ?? resetting.saved}
          unsaved={hasChanges(stored, look)}
          disabled={isLocked}
        />
      }
    >
      <QueryView query={link} loading={null} />
      <LogoPanel
        outlet={outlet}
        isLinked={isLocked}
        isShown={look.receipt_logo_enabled === 1}
        onShow={(on) => setChanges({ ...changes, receipt_logo_enabled: on ? 1 : 0 })}
      />
      {isLinked && (
        <Notice tone="awas">{PESAN_OUTLET_DARI_DASHBOARD} Logo tetap bisa diunggah di tablet ini.</Notice>
      )}
      <LookFields
        key={resets}
        outlet={outlet}
        look={look}
        lockedBy={isLocked ? 'Diatur di dashboard.' : undefined}
        onChange={(next) => setChanges({ ...changes, ...next })}
      />
      {!isLocked && (
        <Button size="sedang" className="self-start text-bahaya" onClick={() => setStep('reset')}>
          Reset ke Default
        </Button>
      )}
      {step === 'preview' && <Preview outlet={outlet} look={look} onClose={edit} />}
      {step === 'reset' && (
        <ConfirmDialog
          danger
          title="Reset semua pengaturan struk ke default?"
          message="Teks, judul, tata letak dan pilihan baris kembali seperti semula. Gambar logo tetap tersimpan."
          confirmLabel="Ya, reset"
          onCancel={edit}
          onConfirm={() => {
            // The question closes before the reset has run. Its outcome shows in the save bar,
            // which takes the reset's messages when saving has none of its own.
            edit();
            resetting.save();
          }}
        />
      )}
    </Screen>
  );
}

/**
 * Works from the draft, so unsaved texts and choices can be judged before they are stored. The
 * logo appears once its picture has loaded, and only if the draft has it switched on.
 */
function Preview({ outlet, look, onClose }: { outlet: Outlet; look: ReceiptLook; onClose: () => void }) {
  const { data: logo } = useLogoPicture(outlet);
  return (
    <ModalDialog role="dialog" title="Preview Struk (58mm)" closeLabel="Tutup" onClose={onClose}>
      <div className="mx-auto w-fit rounded-tanda bg-alas-kode p-4 text-pada-alas-kode inset-ring inset-ring-garis">
        {look.receipt_logo_enabled === 1 && logo && (
          // As on paper, it is as wide as the text.
          <img src={logo} alt="Logo usaha" className="block h-auto w-0 min-w-full" />
        )}
        <pre className="text-kecil leading-4.5">{previewText(outlet, look)}</pre>
      </div>
    </ModalDialog>
  );
}
