/*
 * Manages one role's printer for a settings section: the stored config, a draft of its settings,
 * the open dialog and the actions. Choosing a device and saving both go through store, which
 * writes the draft together with the device. A test prints with the draft, so settings can be
 * tried before they are saved. Failed storing, testing and removing all end in the same toast.
 */
import { useState, type ReactNode } from 'react';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { messageOf } from '@/lib/message-of';
import type { PrinterRole } from '@/lib/printer-roles';
import { normalizeLabelSize } from '@/printing/label-programs';
import {
  printerSettingsOf,
  removePrinter,
  setUpPrinter,
  testPrinter,
  type PrinterSettings,
  type Printers,
} from '@/services/printing/printer-setup';
import { useAppStore } from '@/stores/app.store';
import { recallPrinter } from '@/stores/recall-printer';
import { PrinterPicker } from './PrinterPicker';

const NOTICE_MS = 3000;

/** A role's printer: found, tried, set and let go. What is set counts when it is saved. */
export function usePrinterRole(role: PrinterRole, printers: Printers) {
  const config = printers[role];
  const outletId = useAppStore((state) => state.outlet?.id ?? null);
  // The initializer runs on the first render only, so a config read again later doesn't overwrite
  // what is being edited.
  const [settings, setSettings] = useState(() => printerSettingsOf(config));
  const [step, setStep] = useState<'idle' | 'picking' | 'removing'>('idle');
  const close = () => setStep('idle');
  // Errors are caught inside and shown as a toast, so useSave serves here only for its busy state.
  const testing = useSave(async () => {
    try {
      await recallPrinter([role]);
      if (config) await testPrinter(config, settings);
    } catch (error) {
      fail(error);
    }
  });
  // Merges into the latest settings, not those of this render, so two changes in quick succession
  // are both kept.
  const change = (changes: Partial<PrinterSettings>) => setSettings((now) => ({ ...now, ...changes }));

  // Lets errors through to its callers, which turn them into a toast. The draft is normalized only
  // after the write has succeeded.
  const store = async (device: { id: string; name: string | null }) => {
    await setUpPrinter(role, device, settings, outletId);
    // A size that no sticker has was stored as the usual one, and the screen says so.
    change(normalizeLabelSize(settings));
  };
  // The picker closes before the write starts, so it is gone even if storing fails.
  const choose = async (device: { id: string; name: string | null }) => {
    close();
    await store(device).catch(fail);
  };
  const save = async () => {
    if (!config) return;
    try {
      // The stored device goes back in unchanged; only its settings are new.
      await store({ id: config.device_id, name: config.device_name });
      showToast('Pengaturan printer disimpan.', { ms: NOTICE_MS });
    } catch (error) {
      fail(error);
    }
  };

  let dialog: ReactNode = null;
  if (step === 'picking') {
    dialog = <PrinterPicker role={role} printers={printers} onChoose={choose} onClose={close} />;
  } else if (step === 'removing' && config) {
    dialog = (
      <ConfirmDialog
        danger
        title={`Lepas printer ${config.device_name ?? ''}?`}
        message="Printer ini tidak lagi dipakai di sini sampai dipilih lagi."
        confirmLabel="Ya, lepas"
        onCancel={close}
        onConfirm={() => {
          close();
          // The removal runs on after the question has closed, so its failure can only show as a
          // toast.
          void removePrinter(config, outletId).catch(fail);
        }}
      />
    );
  }
  return {
    config,
    settings,
    change,
    dialog,
    isTesting: testing.busy,
    scan: () => setStep('picking'),
    remove: () => setStep('removing'),
    test: () => testing.save(),
    save: () => void save(),
  };
}

function fail(error: unknown): void {
  showToast(messageOf(error), { failed: true, ms: NOTICE_MS });
}
