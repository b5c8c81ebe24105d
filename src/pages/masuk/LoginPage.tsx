import { ChevronDown, ChevronUp } from 'lucide-react';
import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { EntranceFrame } from '@/components/EntranceFrame';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { pathOf } from '@/lib/shell/screens';
import { APP_VERSION } from '@/lib/web/app-version';
import { openExternalLink } from '@/lib/web/external-link';
import { awaitedPeopleQuery } from '@/services/accounts/login-help.queries';
import {
  hasServerOwnerWithPin,
  isPinUsual,
  readGivenOwnerEmail,
} from '@/services/accounts/login-help.service';
import { checkLatestVersion, type LatestVersion } from '@/services/settings/update.service';
import { useAuthStore } from '@/stores/auth.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { EmailLoginForm } from './EmailLoginForm';
import { FirstUseHint } from './FirstUseHint';
import { PinLoginPanel } from './PinLoginPanel';
import { SessionResumePanel } from './SessionResumePanel';
import { useWayIn, type SignInMode } from './use-way-in';

const HEADINGS: Record<SignInMode, string> = {
  pin: 'Masuk dengan PIN',
  dapur: 'Masuk Dapur dengan PIN',
  email: 'Owner: email dan sandi',
};

const VERSION_CHECK_DELAY_MS = 1500;

export function LoginPage() {
  const user = useAuthStore((state) => state.currentUser);
  const isLocked = useAuthStore((state) => state.isLocked);
  const sessionExpiresAt = useAuthStore((state) => state.sessionExpiresAt);
  const { data: isAwaited = false } = useQuery(awaitedPeopleQuery);
  const { mode, setMode, ownerWithoutPin, givenEmail } = useEntrance(isAwaited);
  const [filled, setFilled] = useState({ email: '', password: '', times: 0 });
  useWayIn(mode ?? 'email');

  if (user && isLocked && sessionExpiresAt) {
    return (
      <EntranceFrame>
        <SessionResumePanel expiresAt={sessionExpiresAt} />
      </EntranceFrame>
    );
  }
  if (user && !isLocked) {
    return (
      <p role="status" className="grid h-full place-items-center text-tinta-2">
        Membuka…
      </p>
    );
  }
  if (!mode) return <EntranceFrame>{null}</EntranceFrame>;
  return (
    <EntranceFrame>
      {/* Beside the keys it is said whose PIN is asked for. */}
      <h1 className="text-layar font-tebal tracking-tight tegak:max-lebar:ceper:group-has-data-pin/pintu:sr-only lebar:text-center">
        {HEADINGS[mode]}
      </h1>
      {isAwaited && (
        // On a phone lying down the form needs the room. Gone beside the keys: they would move under the finger.
        <div className="group-has-data-pin/pintu:hidden ceper:order-last">
          <Notice>Data usaha Anda masih ditarik di latar. Sesudah selesai, owner masuk di sini.</Notice>
        </div>
      )}
      {mode === 'email' ? (
        // Nothing that comes meanwhile takes the form from whoever types.
        <div onInput={() => setMode('email')}>
          <EmailLoginForm
            key={filled.times}
            initialEmail={filled.email || givenEmail}
            initialPassword={filled.password}
          />
        </div>
      ) : (
        <PinLoginPanel key={mode} forKitchen={mode === 'dapur'} />
      )}
      <OtherEntrances mode={mode} onChoose={setMode} ownerWithoutPin={ownerWithoutPin} />
      <FirstUseHint
        onFill={(email, password) => {
          setMode('email');
          setFilled(({ times }) => ({ email, password, times: times + 1 }));
        }}
      />
      <VersionLine />
    </EntranceFrame>
  );
}

/**
 * Opens at the names once anybody has a PIN, also when the first download brings them. Null until that is known: no
 * form changes under the finger.
 */
function useEntrance(isAwaited: boolean) {
  const [chosen, setMode] = useState<SignInMode | null>(null);
  const [usual, setUsual] = useState<SignInMode | null>(null);
  const [givenEmail, setGivenEmail] = useState('');
  const [ownerWithoutPin, setOwnerWithoutPin] = useState(false);
  useEffect(() => {
    hasServerOwnerWithPin().then(
      (has) => setOwnerWithoutPin(!has),
      () => undefined,
    );
    Promise.all([isPinUsual(), readGivenOwnerEmail()]).then(
      ([isUsual, email]) => {
        setGivenEmail(email);
        setUsual(isUsual ? 'pin' : 'email');
      },
      () => setUsual('email'),
    );
  }, [isAwaited]);
  return { mode: chosen ?? usual, setMode, ownerWithoutPin, givenEmail };
}

function OtherEntrances({
  mode,
  onChoose,
  ownerWithoutPin,
}: {
  mode: SignInMode;
  onChoose: (mode: SignInMode) => void;
  ownerWithoutPin: boolean;
}) {
  const navigate = useNavigate();
  const { kitchen } = useFeatureFlags();
  const [open, setOpen] = useState(false);
  const connect = () => void navigate(`${pathOf('connectTablet')}?hubungkan=1`);
  const entrance = (to: SignInMode, label: string) =>
    to !== mode && (
      <Button
        onClick={() => {
          onChoose(to);
          setOpen(false);
        }}
      >
        {label}
      </Button>
    );
  return (
    <div className="mt-auto flex flex-col tegak:-mt-2">
      {ownerWithoutPin &&
        (mode === 'email' ? (
          <Button kind="polos" size="sedang" onClick={connect}>
            Owner tanpa sandi? Hubungkan dengan Google atau kode
          </Button>
        ) : (
          // Who isn't among the names.
          <Button kind="polos" size="sedang" onClick={() => onChoose('email')}>
            Owner: email dan sandi
          </Button>
        ))}
      <Button
        kind="polos"
        size="sedang"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        icon={open ? <ChevronUp className="size-5" /> : <ChevronDown className="size-5" />}
      >
        Cara masuk lain
      </Button>
      {open && (
        <div ref={bringIntoView} className="flex scroll-mb-4 flex-col gap-2">
          {entrance('pin', 'Masuk dengan PIN')}
          {!ownerWithoutPin && entrance('email', 'Owner: email dan sandi')}
          {kitchen && entrance('dapur', 'Dapur (PIN petugas dapur)')}
          {!(ownerWithoutPin && mode === 'email') && (
            <Button onClick={connect}>Hubungkan dengan Google atau kode</Button>
          )}
        </div>
      )}
    </div>
  );
}

function VersionLine() {
  const [newer, setNewer] = useState<LatestVersion | null>(null);
  useEffect(() => {
    const timer = setTimeout(
      () => void checkLatestVersion().then((answer) => answer.newer && setNewer(answer.latest)),
      VERSION_CHECK_DELAY_MS,
    );
    return () => clearTimeout(timer);
  }, []);
  return (
    <footer className="text-center text-label text-tinta-2">
      <p>Versi {APP_VERSION.nama}</p>
      {newer && (
        <Button kind="polos" size="sedang" onClick={() => openExternalLink(newer.download_url)}>
          Versi {newer.version_name} tersedia — ketuk untuk mengunduh
        </Button>
      )}
    </footer>
  );
}
