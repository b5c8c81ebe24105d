import type { MemberInfo } from '@/services/customers/pelanggan-pusat';
import { teksMember } from '@/services/customers/pelanggan.service';

/** One small badge for each membership. */
export function MemberStatusLines({ member }: { member?: MemberInfo | null }) {
  return teksMember(member).map((line) => (
    <p key={line} className="w-fit max-w-full rounded-tanda bg-pilih-muda px-2 py-[3px] font-tegas">
      {line}
    </p>
  ));
}
