import { useQuery } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import { carWashConfigQuery } from '@/arena/car-wash.queries';
import { SyncButton } from '@/components/SyncButton';
import { Button } from '@/components/ui/Button';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { pathOf } from '@/lib/shell/screens';
import { NothingFromServer } from '@/pages/kasir/NothingFromServer';
import { dashboardOpenerRoute } from '@/services/device/dashboard-address';
import { useAppStore } from '@/stores/app.store';
import { useMenuModel } from '@/stores/menu-model';
import { VehicleQueue } from './VehicleQueue';

const TITLE = 'Car Wash';

/** Every vehicle from its arrival until its owner has it back. */
export function CarWashQueuePage() {
  const { data, error, refetch } = useQuery(carWashConfigQuery);
  const knownOutlet = useAppStore((state) => state.outlet?.name ?? '');
  if (!data) {
    return (
      <NothingFromServer
        title={TITLE}
        error={error}
        message="Kasir tetap bisa dipakai tanpa internet. Car Wash butuh internet karena antrean dicatat di pusat."
        onAgain={() => void refetch()}
      >
        <div className="grid gap-2 lebar:grid-cols-3" aria-hidden>
          {Array.from({ length: 6 }, (_, place) => (
            <div key={place} className="h-44 rounded-kartu bg-kertas" />
          ))}
        </div>
      </NothingFromServer>
    );
  }
  const outlet = data.pengaturan.outlet_nama || knownOutlet;
  // What is here when the owner switches it off is still washed and billed.
  const isOn = data.aktif !== false || data.selesaikan === true;
  return isOn ? (
    <VehicleQueue config={data} outlet={outlet} business={data.usaha || knownOutlet} />
  ) : (
    <SwitchedOff outlet={outlet} />
  );
}

function SwitchedOff({ outlet }: { outlet: string }) {
  const navigate = useNavigate();
  const { menu } = useMenuModel();
  return (
    <Screen wide title={TITLE} aside={<SyncButton compact />}>
      <EmptyState
        drawing="cuci"
        title="Car Wash belum dinyalakan"
        message={`Owner menyalakan Car Wash untuk ${outlet || 'outlet ini'} di Kelola usaha, menu Car Wash, lalu memilih kategori menu layanan cuci.`}
        action={
          <div className="flex flex-wrap justify-center gap-3">
            <Button onClick={() => void navigate(pathOf('cashier'))}>Buka kasir</Button>
            {menu?.dashboard && (
              <Button kind="aksi" onClick={() => void navigate(dashboardOpenerRoute('/app/cuci'))}>
                Buka pengaturan Car Wash
              </Button>
            )}
          </div>
        }
      />
    </Screen>
  );
}
