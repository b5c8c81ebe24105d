import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { PersonPin } from '@/components/PersonPin';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { ROLE_LABELS, type Role } from '@/lib/people/hak-akses';
import { useAuthStore } from '@/stores/auth.store';
import { ForgotPinPanel } from './ForgotPinPanel';
import { useSignIn } from './use-sign-in';

interface Person {
  id: string;
  name: string;
  role: Role;
}

/** First who, then the PIN. */
export function PinLoginPanel({ forKitchen = false }: { forKitchen?: boolean }) {
  const [person, setPerson] = useState<Person | null>(null);
  if (!person) return <PeopleGrid forKitchen={forKitchen} onChoose={setPerson} />;
  return <PinEntry person={person} forKitchen={forKitchen} onBack={() => setPerson(null)} />;
}

function PeopleGrid({ forKitchen, onChoose }: { forKitchen: boolean; onChoose: (person: Person) => void }) {
  const people = useQuery({
    queryKey: ['people-at-the-entrance'],
    queryFn: () => useAuthStore.getState().listActiveCashiers(),
    gcTime: 0,
  });
  return (
    <QueryView
      query={people}
      rows={3}
      empty={<Notice>Belum ada akun kasir aktif. Hubungi owner untuk menambahkan.</Notice>}
    >
      {(rows) => (
        <>
          <p className="text-tinta-2 lebar:text-center">
            {forKitchen
              ? 'Pilih petugas dapur untuk masuk ke layar dapur:'
              : 'Pilih nama Anda lalu ketik PIN:'}
          </p>
          <div className="grid grid-cols-2 gap-2 *:only:col-span-2">
            {rows.map((person) => (
              <button
                key={person.id}
                type="button"
                onClick={() => onChoose(person)}
                className="min-h-18 min-w-0 rounded-kartu bg-kertas px-3 py-2 text-left inset-ring inset-ring-garis inset-shadow-tuts active:bg-baki active:inset-shadow-none"
              >
                <span className="line-clamp-2 text-label font-tebal break-words">{person.name}</span>
                <span className="block text-label text-tinta-2">{ROLE_LABELS[person.role as Role]}</span>
              </button>
            ))}
          </div>
        </>
      )}
    </QueryView>
  );
}

function PinEntry({
  person,
  forKitchen,
  onBack,
}: {
  person: Person;
  forKitchen: boolean;
  onBack: () => void;
}) {
  const [pin, setPin] = useState('');
  const [forgotten, setForgotten] = useState(false);
  const { error, busy, attempt, clearError } = useSignIn();

  const submit = async (typed: string) => {
    if (busy) return;
    const ok = await attempt(() => useAuthStore.getState().loginPin(person.id, typed));
    if (!ok) setPin('');
  };
  const startAnew = () => {
    setPin('');
    clearError();
    setForgotten(false);
  };

  if (forgotten) return <ForgotPinPanel userId={person.id} onDone={startAnew} />;
  return (
    <PersonPin
      caption={forKitchen ? 'Masuk layar dapur sebagai' : 'Login sebagai'}
      name={person.name}
      pin={pin}
      onChange={(typed) => {
        setPin(typed);
        clearError();
      }}
      onSubmit={(typed) => void submit(typed)}
      busy={busy}
      error={error}
    >
      <div className="grid grid-cols-2 gap-3">
        <Button onClick={onBack}>{forKitchen ? '← Ganti Petugas' : '← Ganti Kasir'}</Button>
        <Button
          kind="aksi"
          busy={busy && 'Memproses...'}
          disabled={pin.length < 4}
          onClick={() => void submit(pin)}
        >
          Masuk
        </Button>
      </div>
      <Button kind="polos" size="sedang" className="-mt-2 -mb-3" onClick={() => setForgotten(true)}>
        Lupa PIN?
      </Button>
    </PersonPin>
  );
}
