import { useQueryClient } from '@tanstack/react-query';
import { useCallback, useState } from 'react';
import { useTask } from '@/components/use-task';
import type { CarWashActor } from '@/arena/car-wash';
import { carWashBoardQuery } from '@/arena/car-wash.queries';
import { actionDoneText, formatPlate, type CarWashAction, type CarWashVehicle } from '@/lib/arena/car-wash';
import type { OpenCentralBill } from '@/services/bills/central-bill';

/** What can be done with a vehicle: its next status at the server, or its bill at the counter. */
export type VehicleStep = CarWashAction | 'tagih';

export interface VehicleNotice {
  vehicleId: string;
  failed: boolean;
  text: string;
  /** What was tried with it. */
  step: VehicleStep;
  /** Who was to wash it. */
  washerId?: string | null;
}

const COURSE: readonly CarWashVehicle['status'][] = ['antre', 'dicuci', 'selesai', 'diambil'];
const STATUS_AFTER: Partial<Record<VehicleStep, CarWashVehicle['status']>> = {
  mulai: 'dicuci',
  selesai: 'selesai',
  diambil: 'diambil',
};

/**
 * The server may have done a step whose answer was lost. Whoever was told to try again would then do it to the next
 * vehicle, which has taken the first one's place.
 */
export function noticeNow(
  notice: VehicleNotice | null,
  vehicles: readonly CarWashVehicle[],
): VehicleNotice | null {
  if (!notice?.failed || notice.step === 'tagih') return notice;
  const vehicle = vehicles.find(({ id }) => id === notice.vehicleId);
  const after = STATUS_AFTER[notice.step];
  // Another tablet may have gone on with it.
  if (!vehicle || !after || COURSE.indexOf(vehicle.status) < COURSE.indexOf(after)) return notice;
  // Another tablet was quicker, and whoever it has named is paid for the wash.
  if (notice.step === 'mulai' && notice.washerId && notice.washerId !== vehicle.pencuci_id) {
    return { ...notice, text: washedByText(vehicle) };
  }
  return { ...notice, failed: false, text: actionDoneText(notice.step, vehicle) };
}

function washedByText({ nomor, plat, pencuci_nama: washer }: CarWashVehicle): string {
  return `${nomor} ${formatPlate(plat)} sudah mulai dicuci ${washer ? `oleh ${washer}` : 'tanpa nama pencuci'}.`;
}

export type TakeStep = (vehicle: CarWashVehicle, step: VehicleStep, washerId?: string | null) => void;

interface Taken {
  vehicle: CarWashVehicle;
  step: VehicleStep;
  washerId?: string | null;
}

/** One step at a time for the whole queue, and how the last one went. */
export function useVehicleSteps(actor: CarWashActor | null, openBill: OpenCentralBill) {
  const queries = useQueryClient();
  const [notice, setNotice] = useState<VehicleNotice | null>(null);
  const tell = ({ vehicle, step, washerId }: Taken, text: string, failed = false) =>
    setNotice({ vehicleId: vehicle.id, failed, text, step, washerId });

  const bill = async (taken: Taken) => {
    tell(taken, 'Membuka nota di kasir…');
    const refusal = await openBill(taken.vehicle.order_id, taken.vehicle.kafe_menu);
    if (refusal) throw new Error(refusal);
    setNotice(null);
  };
  const move = async (taken: Taken, action: CarWashAction) => {
    const { vehicle, washerId } = taken;
    setNotice(null);
    const { queryKey } = carWashBoardQuery(actor);
    try {
      const { carWashAction } = await import('@/arena/car-wash');
      const moved = await carWashAction(vehicle.id, action, actor, washerId);
      if (moved) {
        // An older answer that is still on its way would put the vehicle back.
        await queries.cancelQueries({ queryKey });
        queries.setQueryData(queryKey, (board) => board?.map((one) => (one.id === moved.id ? moved : one)));
      }
      tell(taken, actionDoneText(action, moved ?? vehicle));
    } finally {
      void queries.invalidateQueries({ queryKey });
    }
  };
  const { run, running } = useTask(
    (taken: Taken) => (taken.step === 'tagih' ? bill(taken) : move(taken, taken.step)),
    { onFailed: (text, taken) => tell(taken, text, true) },
  );
  const take = useCallback<TakeStep>((vehicle, step, washerId) => run({ vehicle, step, washerId }), [run]);
  return { take, running, notice, forget: () => setNotice(null) };
}
