/*
 * Collects what is needed to begin a game on one unit: the guest's name and phone, an optional
 * earlier start, the way to play and, if wanted, a cafe bill to join. The answers live in local
 * state until gather turns them into one GameStart, or throws a message that says what is missing.
 * useStartSession receives gather together with openBill and onClose, and gives back a busy flag
 * and an outcome. Once there is an outcome, a notice with its text takes the place of the form.
 */
import { useState } from 'react';
import type { GameStart } from '@/arena/play-game';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextField } from '@/components/ui/TextField';
import { TimeField } from '@/components/ui/TimeField';
import { useNowTicker } from '@/components/use-now-ticker';
import { formatPlayDuration, parseArenaStartTime } from '@/lib/arena/play-time';
import { describeArenaRate } from '@/lib/arena/rate-texts';
import type { ArenaMap, ArenaQueueEntry, ArenaUnit } from '@/lib/arena/records';
import { normalizeArenaKind } from '@/lib/arena/unit-kinds';
import { nounInSentence, unitBadgeText } from '@/lib/arena/unit-names';
import { formatRupiah } from '@/lib/money/money';
import { isPhoneEmptyOrValid } from '@/lib/people/phone-field';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import type { BillMergeChoice } from '@/services/bills/merge-bills';
import { currentUserId } from '@/stores/auth.store';
import { CafeBillPicker, isChoiceComplete } from './CafeBillPicker';
import { SectionHead } from './SectionHead';
import { UnitNumberBadge } from './UnitPicture';
import { useStartSession } from './use-start-session';
import { WayToPlay, type PlayChoice } from './WayToPlay';

/** A game begins on a free unit: who plays, since when, how, and what of it is paid now. */
export function StartSessionSheet({
  unit,
  guest,
  map,
  openBill,
  onClose,
}: {
  unit: ArenaUnit;
  /** Taken from the queue. */
  guest?: ArenaQueueEntry;
  map: ArenaMap;
  openBill: OpenCentralBill;
  onClose: () => void;
}) {
  const { nama: unitName } = unit.unit;
  // The queue entry only seeds this field and the phone. useState reads its argument on the first
  // render, so a later change of guest doesn't overwrite what has been typed.
  const [name, setName] = useState(guest?.nama ?? '');
  const [phone, setPhone] = useState(guest?.hp ?? '');
  const now = useNowTicker();
  const [isBackdated, setBackdated] = useState(false);
  const [clock, setClock] = useState('');
  // Play is by the minute at first, but the first package is already picked, so a switch to
  // 'paket' has a choice at once. A map without packages leaves packageId empty, which keeps the
  // save button disabled under 'paket'. Any bayar_sewa other than 'nanti' counts as 'sekarang'.
  const [play, setPlay] = useState<PlayChoice>({
    way: 'menit',
    packageId: map.paket[0]?.id ?? '',
    pays: map.bayar_sewa === 'nanti' ? 'nanti' : 'sekarang',
  });
  const [isJoining, setJoining] = useState(false);
  const [food, setFood] = useState<BillMergeChoice | null>(null);
  const noun = nounInSentence(map.sebutan_unit) || 'meja';
  const isPackage = play.way === 'paket';
  // False for play by the minute and undefined when no package has that id; either way the save
  // button falls back to its plain label without name and price.
  const chosen = isPackage && map.paket.find(({ id }) => id === play.packageId);
  // Null means the game begins now, a string says why the typed time can't be used, and an object
  // carries mulaiSejak and the minutes already played. It is worked out again from now on each
  // render, so the same typed clock is measured against the current time.
  const begun = isBackdated ? parseArenaStartTime(clock, new Date(now)) : null;
  const isWrongStart = typeof begun === 'string';

  // Reads the state of the current render and checks the name before the phone, so with both blank
  // the guest's name is asked for first. The trim serves only the test: tamu_nama carries the text
  // as typed.
  const gather = (): GameStart => {
    if (name.trim() === '') {
      throw new Error(`Isi nama tamu dulu. Nama dipakai untuk mencari bill ${noun} ini.`);
    }
    if (phone.trim() === '' || !isPhoneEmptyOrValid(phone)) {
      throw new Error('Isi nomor HP tamu yang benar, misalnya 081234567890.');
    }
    // Spreading null or false adds no key, so mulai_sejak is absent unless a usable earlier time
    // was given. For way 'menit' with pays still at 'sekarang', paket_id is empty and paysNow is
    // false: paying now applies to packages alone.
    return {
      unit: unit.unit,
      start: {
        cara: play.way,
        paket_id: isPackage ? play.packageId : '',
        tamu_nama: name,
        tamu_hp: phone,
        antrean_id: guest?.id ?? '',
        user_id: currentUserId(),
        ...(begun && !isWrongStart && { mulai_sejak: begun.mulaiSejak }),
      },
      food: isJoining ? food : null,
      paysNow: isPackage && play.pays === 'sekarang',
    };
  };
  const { starting, outcome } = useStartSession(gather, openBill, onClose);
  const title = `Mulai Main · ${unitName}`;
  // Keep every hook above this return. React needs the same hooks in the same order on each
  // render, and this branch ends the render early.
  if (outcome) {
    return (
      <BottomSheet title={title} onClose={onClose}>
        <Notice tone="awas">{outcome}</Notice>
      </BottomSheet>
    );
  }
  const tariff = map.nama_tarif ? `Tarif ${nounInSentence(map.nama_tarif)}` : 'Tarif dasar';
  // A missing package, an unfinished cafe bill choice or an unusable start time disables saving. A
  // blank name or phone doesn't: the button stays live and gather answers with a message.
  return (
    <FormSheet
      size="wide"
      title={
        <span className="inline-flex items-center gap-3 text-left">
          <UnitNumberBadge kind={normalizeArenaKind(map.jenis)} badge={unitBadgeText(unitName, map.jenis)} />
          {title}
        </span>
      }
      subtitle={`${tariff} · ${describeArenaRate(map.tarif_saat_ini, map.satuan_tarif)}`}
      saveLabel={
        chosen ? (
          <span className="flex flex-col leading-5">
            Mulai Main
            <span className="text-label font-tegas">
              {chosen.nama} · {formatRupiah(chosen.harga)}
            </span>
          </span>
        ) : (
          'Mulai Main'
        )
      }
      busyLabel="Memulai…"
      note={hintFor(play, isBackdated)}
      disabled={(isPackage && !play.packageId) || (isJoining && !isChoiceComplete(food)) || isWrongStart}
      saving={starting}
      onClose={onClose}
    >
      <div className="grid gap-x-6 gap-y-4 lebar:grid-cols-[360px_minmax(0,1fr)] lebar:grid-rows-[auto_1fr]">
        <div className="flex min-w-0 flex-col gap-4">
          <section className="flex flex-col gap-2">
            <SectionHead>TAMU</SectionHead>
            <div className="grid grid-cols-2 gap-2">
              <TextField
                label="Nama tamu"
                placeholder="Nama tamu, wajib"
                maxLength={80}
                autoFocus={!guest}
                autoComplete="off"
                value={name}
                onChange={setName}
              />
              <TextField
                label="Nomor HP"
                placeholder="Nomor HP, wajib"
                type="tel"
                maxLength={20}
                autoComplete="off"
                value={phone}
                onChange={setPhone}
              />
            </div>
            <p className="text-kecil text-tinta-2">
              Nama dan nomor HP wajib. HP penyewa langsung dikenali saat memindai QR {noun} untuk memesan
              makanan dan melihat tagihan.
            </p>
          </section>
          {map.unit.some(({ kode_qr }) => kode_qr) && (
            <section className="flex flex-col gap-2">
              <SectionHead>JAM MULAI</SectionHead>
              <SegmentedChoice
                label="Jam mulai"
                value={isBackdated ? 'sejak' : 'sekarang'}
                onChange={(id) => setBackdated(id === 'sejak')}
                options={[
                  { id: 'sekarang', label: 'Sekarang' },
                  { id: 'sejak', label: 'Sudah mulai sejak' },
                ]}
              />
              {isBackdated && (
                <TimeField
                  label="Jam mulai main"
                  value={clock}
                  onChange={setClock}
                  error={clock && isWrongStart ? begun : null}
                  hint={
                    begun && !isWrongStart
                      ? `Tamu sudah main ${formatPlayDuration(begun.minutes)}. Sewa dihitung sejak jam itu.`
                      : 'Isi jam tamu mulai main. Sewa dihitung sejak jam itu.'
                  }
                />
              )}
            </section>
          )}
        </div>
        <div className="min-w-0 lebar:row-span-2">
          <WayToPlay map={map} value={play} onChange={setPlay} />
        </div>
        <div className="flex min-w-0 flex-col gap-3">
          <ChoiceRow
            kind="checkbox"
            checked={isJoining}
            onSelect={() => {
              setJoining(!isJoining);
              // Cleared on ticking and on unticking, so a bill picked earlier doesn't come back
              // when the box is ticked again.
              setFood(null);
            }}
          >
            <span className="text-label">Gabungkan bill kafe tamu ini ke bill Arena</span>
          </ChoiceRow>
          {isJoining && <CafeBillPicker compact guest={name} value={food} onChange={setFood} />}
        </div>
      </div>
    </FormSheet>
  );
}

/**
 * The order of the tests matters: an earlier start outranks the way to play, and pays counts only
 * for a package. For example, way 'menit' with pays 'sekarang' and no earlier start stops at the
 * second test and mentions no payment.
 */
function hintFor({ way, pays }: PlayChoice, isBackdated: boolean): string {
  if (isBackdated) return 'Timer dihitung sejak jam mulai yang diisi.';
  if (way === 'menit') return 'Timer mulai saat tombol ditekan.';
  return pays === 'sekarang'
    ? 'Timer mulai saat tombol ditekan, lalu bill Arena dibuka di kasir untuk dibayar.'
    : 'Timer mulai saat tombol ditekan. Bill Arena masuk Open Bill dan dibayar nanti.';
}
