import { useQuery } from '@tanstack/react-query';
import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { DateField } from '@/components/ui/DateField';
import { FormSheet } from '@/components/ui/FormSheet';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { changedFields } from '@/lib/changed-fields';
import { formatDateTime, formatDay, todayWib } from '@/lib/time';
import { updateLoyaltyMember, type LoyaltyMemberRow } from '@/services/customers/loyalty-members';
import { memberHistoryQuery } from '@/services/customers/loyalty.queries';
import { useAuthStore } from '@/stores/auth.store';
import { MemberInitial, TierName } from './MemberInitial';

const REASONS: Readonly<Record<string, string>> = { purchase: '🛒 Pembelian', birthday_bonus: '🎂 Birthday' };

export function MemberDetailSheet({ member, onClose }: { member: LoyaltyMemberRow; onClose: () => void }) {
  const [isEditing, setEditing] = useState(false);
  if (isEditing) return <MemberForm member={member} onClose={() => setEditing(false)} />;
  return (
    <BottomSheet title={member.name} subtitle={member.phone} onClose={onClose}>
      <div className="flex flex-col gap-5">
        <div className="flex items-center gap-4">
          <MemberInitial name={member.name} color={member.tier_color} />
          <p className="flex-1 text-label text-tinta-2">
            Tier
            <TierName member={member} />
          </p>
          <p className="text-right text-label text-tinta-2">
            Total Poin
            <span className="block text-judul font-tebal text-tinta">
              {member.total_points.toLocaleString('id-ID')}
            </span>
          </p>
        </div>
        <div>
          <dl className="flex flex-col gap-2">
            <LabelValueRow label="Bergabung" value={dayOf(member.joined_at)} />
            <LabelValueRow label="Tgl Lahir" value={member.birth_date ? formatDay(member.birth_date) : '—'} />
            <LabelValueRow label="Transaksi Terakhir" value={dayOf(member.last_transaction_at)} />
          </dl>
          <Button
            size="sedang"
            className="mt-3"
            icon={<Pencil className="size-5" />}
            onClick={() => setEditing(true)}
          >
            Edit
          </Button>
        </div>
        <PointHistory memberId={member.id} />
      </div>
    </BottomSheet>
  );
}

function MemberForm({ member, onClose }: { member: LoyaltyMemberRow; onClose: () => void }) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [opened] = useState({ name: member.name, birthDate: member.birth_date ?? '' });
  const [name, setName] = useState(opened.name);
  const [birthDate, setBirthDate] = useState(opened.birthDate);
  const saving = useSave(
    () => updateLoyaltyMember(member.id, changedFields(opened, { name, birthDate }), userId),
    { onDone: onClose },
  );
  return (
    <FormSheet
      title={member.name}
      subtitle={member.phone}
      disabled={!name.trim()}
      saving={saving}
      onClose={onClose}
    >
      <TextField label="Nama" value={name} onChange={setName} />
      <DateField label="Tanggal Lahir" max={todayWib()} value={birthDate} onChange={setBirthDate} />
    </FormSheet>
  );
}

function PointHistory({ memberId }: { memberId: string }) {
  const logs = useQuery(memberHistoryQuery(memberId));
  return (
    <section>
      <h3 className="mb-1 font-tebal">Riwayat Poin</h3>
      <QueryView query={logs} rows={3} empty={<p className="text-tinta-2">Belum ada riwayat.</p>}>
        {(rows) => (
          <ul className="divide-y divide-garis">
            {rows.map(({ id, points_delta: delta, reason, created_at: at }) => (
              <li key={id} className="flex justify-between gap-4 py-2">
                <span>
                  {REASONS[reason ?? ''] ?? '⚙️ Penyesuaian'}
                  <span className="block text-label text-tinta-2">{dayOf(at)}</span>
                </span>
                <b className={`font-tegas ${delta > 0 ? 'text-baik' : 'text-bahaya'}`}>
                  {delta > 0 && '+'}
                  {delta.toLocaleString('id-ID')} poin
                </b>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </section>
  );
}

function dayOf(time: string | null): string {
  return time ? formatDateTime(time, false) : '—';
}
