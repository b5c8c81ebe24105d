import {
  VEHICLE_KINDS,
  type CarWashService,
  type CarWashVehicle,
  type PlateHistory,
  type VehicleForm,
} from './car-wash';

/** A vehicle that is being recorded, with what its last visit has filled in. */
export interface VehicleEntry {
  form: VehicleForm;
  known: { history: PlateHistory; before: Owner; after: Owner } | null;
}

/** What a plate can tell. */
type Owner = Pick<VehicleForm, 'jenis' | 'nama' | 'hp'>;

export const EMPTY_ENTRY: VehicleEntry = {
  form: { plat: '', jenis: 'mobil', nama: '', hp: '', catatan: '', bayarNanti: true, layanan: [] },
  known: null,
};

/** What the old plate has filled in goes with it, unless somebody has changed it since. */
export function withPlate({ form, known }: VehicleEntry, plat: string): VehicleEntry {
  if (plat === form.plat) return { form, known };
  if (!known) return { form: { ...form, plat }, known };
  const { before, after } = known;
  const back = <Field extends keyof Owner>(field: Field) =>
    form[field] === after[field] ? before[field] : form[field];
  return {
    form: { ...form, plat, jenis: back('jenis'), nama: back('nama'), hp: back('hp') },
    known: null,
  };
}

/** Fills in what is still empty. The answer may come late: then another plate stands there, or another kind. */
export function withHistory(entry: VehicleEntry, asked: VehicleForm, history: PlateHistory): VehicleEntry {
  const { form, known } = entry;
  if (known || form.plat !== asked.plat) return entry;
  const kind = VEHICLE_KINDS.find((one) => one.kind === history.jenis)?.kind;
  const after: Owner = {
    jenis: kind && form.jenis === asked.jenis ? kind : form.jenis,
    nama: form.nama || history.nama || '',
    hp: form.hp || history.hp || '',
  };
  return { form: { ...form, ...after }, known: { history, before: form, after } };
}

/**
 * What to tell when a form is saved again after its answer was lost. The server had recorded the vehicle then, and
 * services that were chosen since are on no bill.
 */
export function recordedBeforeText(
  { layanan: recorded }: Pick<CarWashVehicle, 'layanan'>,
  { layanan: chosen }: Pick<VehicleForm, 'layanan'>,
  services: readonly CarWashService[],
): string | null {
  const names = services.flatMap(({ id, nama }) => (chosen.includes(id) ? nama : []));
  if (names.length === recorded.length && names.every((name) => recorded.includes(name))) return null;
  return `Kendaraan ini sudah tercatat dengan ${recorded.join(' + ')} saja. Ubah layanannya saat menagih.`;
}
