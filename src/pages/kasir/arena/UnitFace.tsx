/*
 * Shows the text half of a unit's card in one of five layouts: a `laga`, a running `sesi`, the
 * state `tunggu`, a bill still awaited, or none of these. One `unitCardTexts` call per second
 * yields all the texts, and each `Ticking` picks its own field from that shared result. `GameFace`
 * is handed the same pieces, so it needn't compute them again. The helpers fix heights and split
 * amounts, so that a changing number leaves the rest of the card alone.
 */
import { Banknote, CircleCheck, CirclePause, Clock, TriangleAlert, Trophy } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { formatPlayDuration } from '@/lib/arena/play-time';
import { unitBadge, unitCardTexts, type HallNow, type UnitCardTexts } from '@/lib/arena/unit-card';
import type { Hall } from './hall-clock';
import { Ticking } from './Ticking';
import type { UnitCardProps } from './UnitCard';

interface UnitFaceProps extends UnitCardProps {
  alarm: 'aman' | 'hampir' | 'lewat';
  /** What is left of the package, where that is the number to see. */
  minutes: number | null;
}

/**
 * What ticks in it moves nothing around it, which the browser needn't find out every second. Its height is told in
 * letters: people enlarge them.
 */
const ALONE = '[contain:size_layout_style]';

/** What a unit's card says beside its picture. The number that staff look for is the largest. */
export function UnitFace(props: UnitFaceProps) {
  const { unit, state, isHeld, hall, onBill } = props;
  // Built anew at each drawing, so a changed unit, state or hold never meets texts remembered for
  // the old one.
  const textsAt = oncePerSecond((now) => unitCardTexts(unit, state, isHeld, now));
  const text = (field: keyof UnitCardTexts) => <Ticking hall={hall} textAt={(now) => textsAt(now)[field]} />;
  const money = <Money hall={hall} textAt={(now) => textsAt(now).value} />;
  // The cases are tried in this order and the first wins: a unit with both `laga` and `sesi` shows
  // the `laga`, and an awaited bill appears only when neither is there and the state isn't
  // `tunggu`.
  const { laga, sesi, menunggu_bayar: awaited } = unit;
  const tag = unitBadge(state, isHeld);
  if (laga) {
    return (
      <>
        <Head icon={<Trophy />} look="bg-dp-muda text-dp">
          {tag}
        </Head>
        <Figure>{text('value')}</Figure>
        <p className="line-clamp-2 font-tegas wrap-break-word">{text('title')}</p>
        <Foot beside={[text('timer')]}>{text('subtitle')}</Foot>
      </>
    );
  }
  if (sesi) return <GameFace {...props} money={money} text={text} />;
  if (state === 'tunggu') {
    return (
      <>
        <Head icon={<CircleCheck />} look="bg-info-muda text-info">
          {tag}
        </Head>
        <b className="font-tebal">
          {isHeld && text('label')} {text('value')}
        </b>
        <p className="text-kecil text-tinta-2">{text('subtitle')}</p>
      </>
    );
  }
  if (awaited) {
    return (
      <>
        <Head icon={<Banknote />} look="bg-awas-muda text-awas">
          {text('subtitle')}
        </Head>
        <p className="flex flex-wrap items-baseline justify-between gap-x-2">
          <span className="max-w-full truncate font-tegas">{text('title')}</span>
          {money}
        </p>
        {awaited.order_id && (
          <Button
            kind="lanjut"
            size="sedang"
            className="pointer-events-auto mt-1 px-1!"
            onClick={() => onBill(awaited.order_id)}
          >
            Tagih di Kasir
          </Button>
        )}
      </>
    );
  }
  return (
    <>
      <Head>{tag}</Head>
      <b className="text-isi font-tegas text-tinta-2 tegak:text-judul">{text('subtitle')}</b>
      <p className="text-kecil text-tinta-2">{text('value')}</p>
    </>
  );
}

/** Each of a card's texts asks for all of them. */
function oncePerSecond(textsAt: (now: HallNow) => UnitCardTexts): (now: HallNow) => UnitCardTexts {
  // `NaN` equals no number, so the first call fills `texts`, and the empty object is never handed
  // out.
  let [second, texts] = [Number.NaN, {} as UnitCardTexts];
  return (hall) => {
    if (hall.now !== second) [second, texts] = [hall.now, textsAt(hall)];
    return texts;
  };
}

function GameFace({
  unit,
  alarm,
  minutes,
  isNext,
  cafe,
  money,
  text,
}: UnitFaceProps & { money: ReactNode; text: (field: keyof UnitCardTexts) => ReactNode }) {
  const { dijeda: isPaused, paket_nama: name } = unit.sesi!;
  // Zero minutes left still count, so the test is for null and not for a falsy value.
  const isCounting = minutes !== null;
  // At 97 this ends in `sisa`, at -5 in `lewat`. The figure drops the sign and shows 5, so a word
  // must carry it.
  const rest = `${name}, ${isCounting && minutes < 0 ? 'lewat' : 'sisa'}`;
  // A package puts its minutes in the figure and `timer` in the foot; without one, `timer` is the
  // figure and `subtitle` goes to the foot. `Dijeda` moves to the foot when an alarm has taken the
  // head.
  return (
    <>
      {alarm === 'hampir' ? (
        <Head icon={<Clock />} look="bg-awas text-pada-awas">
          Hampir habis
        </Head>
      ) : alarm === 'lewat' ? (
        <Head icon={<TriangleAlert />} look="bg-bahaya text-pada-bahaya">
          Lewat waktu
        </Head>
      ) : isPaused ? (
        <Head icon={<CirclePause />} look="inset-ring inset-ring-garis-kuat">
          Dijeda
        </Head>
      ) : (
        <Head>{isCounting ? rest : 'Main'}</Head>
      )}
      <Figure large={isNext}>{isCounting ? <Duration minutes={Math.abs(minutes)} /> : text('timer')}</Figure>
      <p className="line-clamp-2 font-tegas wrap-break-word">{text('title')}</p>
      <Foot
        isPale={alarm === 'aman'}
        beside={[
          cafe && `Kafe, ${cafe.menu} menu`,
          isPaused && alarm !== 'aman' && 'Dijeda',
          text(isCounting ? 'timer' : 'subtitle'),
        ]}
      >
        {money}
      </Foot>
    </>
  );
}

/** The state, in a plain word where it is the usual one. */
function Head({ icon, look, children }: { icon?: ReactNode; look?: string; children: ReactNode }) {
  // Without a `look` it is plain pale text; with one it becomes a tag, whose icon gives way to the
  // word below the `tegak` breakpoint.
  return (
    <p className="flex min-h-6 items-center text-kecil">
      <span
        className={`inline-flex min-w-0 items-center gap-1 [&_svg]:size-4 [&_svg]:shrink-0 ${look ? `rounded-tanda px-1 py-0.5 font-tebal max-tegak:tracking-tight max-tegak:[&_svg]:hidden tegak:px-2 ${look}` : 'opacity-80'}`}
      >
        {icon}
        <span className="truncate">{children}</span>
      </span>
    </p>
  );
}

function Figure({ large, children }: { large?: boolean; children: ReactNode }) {
  // `ALONE` makes the browser size the line as if it were empty, so each variant must name a
  // height, or it would collapse.
  const size = large
    ? 'mt-0.5 h-[0.85em] text-uang-besar leading-[0.85]!'
    : 'h-[1.3em] text-judul tegak:text-layar';
  return <p className={`font-tebal tracking-tight whitespace-nowrap ${ALONE} ${size}`}>{children}</p>;
}

/** "1 jam 37 mnt" with its numbers large. */
function Duration({ minutes }: { minutes: number }) {
  // "1 jam 37 mnt" splits into 1, jam, 37 and mnt: even places are numbers, odd ones units. The
  // unit is the key, so none may occur twice.
  return formatPlayDuration(minutes, true)
    .split(' ')
    .map((word, place) =>
      place % 2 === 0 ? (
        word
      ) : (
        <small key={word} className="mr-1 text-label tegak:mr-1.5 tegak:ml-0.5 font-tegas tracking-normal">
          {word}
        </small>
      ),
    );
}

/** "Rp 36.500" or "+Rp 4.365", with its digits strong. */
function Money({ hall, textAt }: { hall: Hall; textAt: (now: HallNow) => string }) {
  // "Rp 36.500" splits into an empty part and "36.500", "+Rp 4.365" into "+" and "4.365". "Rp"
  // itself stands still between them.
  const part = (place: number) => (
    <Ticking hall={hall} textAt={(now) => textAt(now).split('Rp ')[place] ?? ''} />
  );
  return (
    <b className="font-tebal whitespace-nowrap">
      {part(0)}
      <span className="font-biasa">Rp</span> {part(1)}
    </b>
  );
}

/** What stands beside is shown as far as there is room for it. */
function Foot({
  beside,
  isPale = true,
  children,
}: {
  /**
   * Empty entries are skipped but keep their place, which is the key, so a note that appears
   * doesn't change its neighbours' identity.
   */
  beside: readonly ReactNode[];
  /** On a coloured card they would be hard to read. */
  isPale?: boolean;
  children: ReactNode;
}) {
  // What doesn't fit wraps to a second row, which the height of one row cuts off: a note vanishes
  // whole instead of being clipped in its middle.
  return (
    <p className={`flex h-[1.35em] flex-wrap justify-between gap-x-2 overflow-hidden ${ALONE}`}>
      {children}
      {beside.map(
        (note, place) =>
          note && (
            <span key={place} className={`text-kecil leading-5 ${isPale ? 'opacity-80' : ''}`}>
              {note}
            </span>
          ),
      )}
    </p>
  );
}
