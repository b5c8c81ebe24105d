/*
 * Lays out samples of the interface parts on one page, fed with fixed data in place of services.
 * KitPage arranges the sections, and a section that needs state keeps its own, so trying a control
 * in one doesn't redraw the others. The theme is the exception: it is read from and written to the
 * shared store. Within a section several controls often share one value, which shows the same
 * state in different looks but also means that they move together.
 */
import { Lock, Printer } from 'lucide-react';
import { useState, type ReactNode } from 'react';
import { AppLogo } from '@/components/AppLogo';
import { QueryView } from '@/components/QueryView';
import { ActionMenu } from '@/components/ui/ActionMenu';
import { AddButton } from '@/components/ui/AddButton';
import { Amount } from '@/components/ui/Amount';
import { Avatar } from '@/components/ui/Avatar';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { CountBadge } from '@/components/ui/CountBadge';
import { DataTable } from '@/components/ui/DataTable';
import { DateField } from '@/components/ui/DateField';
import { DayRangeFields, lastDays } from '@/components/ui/DayRangeFields';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { DishThumbnail } from '@/components/ui/DishThumbnail';
import { Figures } from '@/components/ui/Figures';
import { Filters } from '@/components/ui/Filters';
import { FormSheet } from '@/components/ui/FormSheet';
import { IconButton } from '@/components/ui/IconButton';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Notice } from '@/components/ui/Notice';
import { NumberField } from '@/components/ui/NumberField';
import { Panel } from '@/components/ui/Panel';
import { PhotoPicker, type PickedPhoto } from '@/components/ui/PhotoPicker';
import { PinPad } from '@/components/ui/PinPad';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SaveBar } from '@/components/ui/SaveBar';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SelectField } from '@/components/ui/SelectField';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { Stepper } from '@/components/ui/Stepper';
import { TabBar } from '@/components/ui/TabBar';
import { PasswordField, SearchField, TextArea, TextField } from '@/components/ui/TextField';
import { TimeField } from '@/components/ui/TimeField';
import { showToast } from '@/components/ui/Toast';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { TrashSign } from '@/components/ui/TrashSign';
import { useThemeStore } from '@/stores/theme.store';

/**
 * Rows of the sample table and the source of the product names below. The table uses menu as its
 * row key, so the names must differ from one another.
 */
const SALES = [
  { menu: 'Kopi Susu Gula Aren', sold: 48, sales: 1_152_000 },
  { menu: 'Nasi Goreng Kampung', sold: 21, sales: 735_000 },
  { menu: 'Es Teh Manis', sold: 63, sales: 504_000 },
];

/**
 * Enough rows to put the long list to the test. The names take turns through SALES and the prices
 * climb by 500 from 8000 to 27500, starting over after 40 products. The last one, at 4999, is
 * 'Nasi Goreng Kampung 5000' with id '4999' and price 27500. The remainder stays within SALES,
 * which is what lets the non-null assertion hold.
 */
const PRODUCTS = Array.from({ length: 5000 }, (_, at) => ({
  id: String(at),
  name: `${SALES[at % SALES.length]!.menu} ${at + 1}`,
  price: 8000 + (at % 40) * 500,
}));

/**
 * A picture written into its own address, so the photo sample needs no file and no request. The
 * encoding is needed because the SVG text holds quotes, spaces and angle brackets, which don't
 * belong raw in a URL.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"><path fill="sienna" d="M0 0h4v3H0z"/><circle cx="2" cy="1.5" r="1" fill="linen"/></svg>')}`;

/**
 * A stand-alone query result that has failed and has no data. States shows it as it is, and once
 * more with isError turned off, which leaves a query that has neither data nor error yet. Its
 * refetch does nothing, so trying again leaves the sample in place.
 */
const UNREAD = { data: undefined, isError: true, refetch: () => undefined };

/** Every part of the kit in every state, for whoever builds a screen from it. */
export function KitPage() {
  // The switch writes to the theme store and not to local state, so the choice isn't confined to
  // this page's own components.
  const { mode, pilih } = useThemeStore();
  return (
    <Screen
      title="Bahan layar"
      wide
      footer={<SaveBar busy={false} error={null} saved={null} save={() => showToast('Tersimpan')} />}
      aside={
        <SegmentedChoice
          label="Tema"
          value={mode}
          onChange={pilih}
          options={[
            { id: 'terang', label: 'Terang' },
            { id: 'gelap', label: 'Gelap' },
          ]}
        />
      }
    >
      <Figures
        figures={[
          { label: 'Total member', value: '1.240' },
          { label: 'Jatuh tempo lewat', value: 3, tone: 'bahaya' },
        ]}
      />
      <div className="grid items-start gap-4 lebar:grid-cols-2">
        <Buttons />
        <Signs />
        <Fields />
        <Choices />
        <Lists />
        <Photos />
        <States />
        <Floating />
        <Panel title="PIN">
          <Pin />
        </Panel>
      </div>
      <ThousandRows />
    </Screen>
  );
}

/**
 * The buttons have no handlers, so pressing them changes nothing. Disabled, busy and pressed are
 * fixed props, which keeps those states in view without a real save or toggle behind them. Note
 * that busy takes the text to show meanwhile, not a boolean.
 */
function Buttons() {
  return (
    <Panel title="Tombol">
      <Row>
        <Button kind="aksi">Bayar Sekarang</Button>
        <Button>Bayar Nanti</Button>
        <Button kind="polos">Lupa PIN?</Button>
        <Button kind="hapus">Ya, kosongkan</Button>
        <Button kind="aksi" disabled>
          Belum bisa
        </Button>
        <Button kind="aksi" busy="Menyimpan...">
          Simpan
        </Button>
        <AddButton label="Tambah" />
        <IconButton label="Kunci" icon={<Lock />} />
        <IconButton label="Hapus" icon={<TrashSign />} pressed />
      </Row>
      <Button kind="aksi" size="utama" className="mt-3 w-full">
        LUNAS
      </Button>
    </Panel>
  );
}

/**
 * Amounts are passed as plain numbers and their look comes from props: struck, plus and size. The
 * negative sample, -1800, carries its sign in the value itself, while 5000 gets its mark from
 * plus. The two counts, 6 and 120, show the badge with one digit and with three. The thumbnails
 * use the dish name as key, so a name may appear only once in that list.
 */
function Signs() {
  return (
    <Panel title="Keadaan dan uang">
      <Row>
        <StateTag state="baik">Lunas</StateTag>
        <StateTag state="info">Siap diantar</StateTag>
        <StateTag state="awas">12m</StateTag>
        <StateTag state="bahaya">Telat 20m</StateTag>
        <StateTag state="kembali">Refund</StateTag>
        <StateTag state="batal">Void</StateTag>
        <StateTag state="kosong">Kosong</StateTag>
        <StateTag state="pilih" large>
          Reservasi
        </StateTag>
        <CountBadge count={6} />
        <CountBadge count={120} tone="awas" />
      </Row>
      <Row>
        <Amount value={18000} struck />
        <Amount value={-1800} />
        <Amount value={5000} plus />
        <Amount value={148000} size="uang" />
        <Amount value={52000} size="besar" className="text-baik" />
      </Row>
      <Row>
        <AppLogo />
        <Avatar name="Ratna" />
        {['Kopi Susu', 'Nasi Goreng', 'Es Jeruk', 'Pancake Madu'].map((name) => (
          <DishThumbnail key={name} name={name} />
        ))}
      </Row>
    </Panel>
  );
}

/**
 * Shows the fields filled, faulty and locked. Those with an empty onChange are controlled with a
 * fixed value, so typing in them doesn't stick; this keeps the error and the lock in view.
 */
function Fields() {
  // Shared by the name, password, search and note fields: what is typed in one appears in the
  // other three.
  const [text, setText] = useState('');
  // Money is held as a string of plain digits, without separators. Both rupiah fields use it, so
  // the normal and the large look can be compared on the same amount.
  const [amount, setAmount] = useState('20000');
  // Year, month and day in that order, the same form as the max of the field, 2026-12-31, which
  // this day lies within.
  const [day, setDay] = useState('2026-12-23');
  const [clock, setClock] = useState('09:41');
  // Written with a decimal comma, unlike a JavaScript number: Number('2,5') is NaN, so this text
  // can't be passed to Number as it stands.
  const [weight, setWeight] = useState('2,5');
  return (
    <Panel title="Kolom isian">
      <div className="grid gap-3 tegak:grid-cols-2">
        <TextField label="Nama pembeli" placeholder="Nama (wajib)" value={text} onChange={setText} />
        <TextField
          label="PIN baru, 6 angka"
          value="123"
          onChange={() => {}}
          error="Ulangan PIN tidak sama."
        />
        <TextField label="Pajak" value="PB1 10%" onChange={() => {}} lockedBy="Diatur di dashboard." />
        <PasswordField label="Sandi" value={text} onChange={setText} />
        <RupiahInput label="Modal awal" value={amount} onChange={setAmount} />
        <NumberField label="Stok minimum" unit="kg" value={weight} onChange={setWeight} />
        <DateField label="Tanggal" max="2026-12-31" value={day} onChange={setDay} />
        <TimeField label="Jam ambil" value={clock} onChange={setClock} />
        <RupiahInput
          className="col-span-full"
          large
          label="Diterima tunai"
          value={amount}
          onChange={setAmount}
        />
        <SelectField
          label="Kategori"
          value="a"
          onChange={() => {}}
          options={[{ value: 'a', label: 'Minuman' }]}
        />
        <SearchField placeholder="Cari menu..." value={text} onChange={setText} />
        <TextArea label="Catatan" value={text} onChange={setText} rows={2} />
      </div>
    </Panel>
  );
}

/**
 * Most controls here are tied together through a few values, so one press can move several
 * samples.
 */
function Choices() {
  // The union has to be spelled out, as useState('nota') alone would be typed as any string. The
  // tab below can do with that, since its ids are plain strings too.
  const [way, setWay] = useState<'nota' | 'barang'>('nota');
  const [tab, setTab] = useState('semua');
  // Drives three controls, and the checkbox shows its opposite. At the start the radio and the
  // switch are on and the checkbox is off; ticking the checkbox sets this to false, which turns
  // the other two off. The radio can only set it to true, as a radio isn't cleared by pressing it
  // again.
  const [on, setOn] = useState(true);
  const [count, setCount] = useState(2);
  // One list for the compact choice and both tab bars, which also share the selected tab, so the
  // three looks stay in step. The id doubles as the label.
  const tabs = ['semua', 'kopi', 'makanan'].map((id) => ({ id, label: id }));
  return (
    <Panel title="Pilihan">
      <div className="flex flex-col gap-3">
        <SegmentedChoice
          label="Cara bagi"
          value={way}
          onChange={setWay}
          options={[
            { id: 'nota', label: 'Per Nota' },
            { id: 'barang', label: 'Per Barang' },
          ]}
        />
        <ChoiceRow kind="radio" checked={on} onSelect={() => setOn(true)} detail={<Amount value={24000} />}>
          Standar
        </ChoiceRow>
        <ChoiceRow
          kind="checkbox"
          checked={!on}
          onSelect={() => setOn(!on)}
          detail={<Amount value={4000} plus />}
        >
          Jeli kopi
        </ChoiceRow>
        <ToggleSwitch
          label="Wajib buka shift"
          description="Kasir tidak bisa jualan tanpa shift."
          checked={on}
          onChange={setOn}
        />
        <Stepper label="porsi" value={count} onChange={setCount} />
        <SegmentedChoice compact label="Golongan" options={tabs} value={tab} onChange={setTab} />
        <TabBar label="Kategori" look="isi" tabs={tabs} value={tab} onChange={setTab} />
        <TabBar label="Bagian" tabs={tabs} value={tab} onChange={setTab} />
      </div>
    </Panel>
  );
}

/**
 * The first row can be pressed and is selected, the second has neither and carries a tag instead.
 * The table's bottom line is typed in and not computed: 48 + 21 + 63 gives 132 sold, and the three
 * sales add up to 2,391,000. Whoever changes SALES must change these sums too.
 */
function Lists() {
  return (
    <Panel title="Daftar dan tabel" flush>
      <ListRow
        title="T1-20261204-0007"
        detail="Meja 7 · 09.41"
        amount={<Amount value={148000} />}
        onClick={() => {}}
        selected
      />
      <ListRow
        title="T1-20261204-0006"
        tag={<StateTag state="kembali">Refund</StateTag>}
        detail="Takeaway"
        amount={<Amount value={52000} />}
      />
      <DataTable
        label="Menu terlaris"
        rows={SALES}
        rowKey={(row) => row.menu}
        columns={[
          { id: 'menu', title: 'Menu', cell: (row) => row.menu },
          { id: 'sold', title: 'Terjual', number: true, cell: (row) => row.sold },
          { id: 'sales', title: 'Penjualan', number: true, cell: (row) => <Amount value={row.sales} /> },
        ]}
        sum={{ menu: 'Jumlah', sold: 132, sales: <Amount value={2_391_000} /> }}
      />
    </Panel>
  );
}

/**
 * Keeps the list that the picker shows; adding puts in the same built-in picture and opens no file
 * dialog. Making a photo the main one rewrites the mark on the whole list, so the former main
 * photo loses it in the same step.
 */
function Photos() {
  const [photos, setPhotos] = useState<PickedPhoto[]>([{ id: '1', src: PICTURE, isMain: true }]);
  return (
    <Panel title="Foto">
      <PhotoPicker
        label="Foto menu"
        max={5}
        photos={photos}
        onAdd={() => setPhotos([...photos, { id: String(photos.length + 1), src: PICTURE }])}
        onRemove={(id) => setPhotos(photos.filter((photo) => photo.id !== id))}
        onMakeMain={(id) => setPhotos(photos.map((photo) => ({ ...photo, isMain: photo.id === id })))}
      />
    </Panel>
  );
}

/** Only the rows in sight are drawn; filters fold into one button where the list needs the room. */
function ThousandRows() {
  // Kept as typed; upper and lower case are evened out only when comparing, so the field shows the
  // user's own spelling.
  const [search, setSearch] = useState('');
  // Serves only to show the day fields at work: the products have no date, and the rows are
  // filtered by name alone. A change may bring just one end of the range, hence the merge into the
  // present one below.
  const [range, setRange] = useState(lastDays(7));
  // Runs over all 5000 products at each redraw and matches anywhere in the name. Typing 'KOPI'
  // finds every third product, 1667 in all.
  const found = PRODUCTS.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase()));
  return (
    <>
      <Filters
        active={1}
        search={<SearchField placeholder="Cari produk..." value={search} onChange={setSearch} />}
      >
        <DayRangeFields range={range} onChange={(changes) => setRange({ ...range, ...changes })} />
      </Filters>
      <Panel flush className="h-96 overflow-y-auto!">
        <LongList
          label="Produk"
          rows={found}
          rowKey={({ id }) => id}
          row={({ name, price }) => (
            <ListRow
              title={name}
              detail="Minuman"
              amount={<Amount value={price} />}
              onClick={() => showToast(name)}
            />
          )}
        />
      </Panel>
    </>
  );
}

/**
 * Notices, progress and the states of a query, all from fixed values. The progress share is a
 * fraction and not a percentage: 620 of 1,000 rows is 0.62, and the detail text has to be kept in
 * line with it by hand. The first QueryView has neither data nor error, the second has failed.
 */
function States() {
  return (
    <Panel title="Kabar">
      <div className="flex flex-col gap-3">
        <Notice tone="awas">Printer kasir belum diatur. Atur dulu di Pengaturan Printer.</Notice>
        <Notice tone="putus">Mode offline: layar dapur hanya menampilkan pesanan di perangkat ini.</Notice>
        <Notice tone="bahaya">Gagal menyimpan. Coba lagi.</Notice>
        <ProgressBar label="Memeriksa berkas" share={0.62} detail="620 dari 1.000 baris" />
        <dl>
          <LabelValueRow label="Kasir" value="Ratna" />
          <LabelValueRow label="Dibuka" value="23/12/2026 09.41" />
        </dl>
        <QueryView query={{ ...UNREAD, isError: false }} rows={2} />
        <EmptyState message="Belum ada transaksi hari ini." />
        <QueryView query={UNREAD} />
      </div>
    </Panel>
  );
}

/**
 * Opens each overlay from a button of its own. Nothing is carried out in them: saving the form and
 * confirming the dialog only close, just as cancelling does. The form is given a fixed error, so
 * its failed state shows as soon as it opens.
 */
function Floating() {
  // One value for four overlays, so opening one replaces whichever was open. The menu is kept
  // apart, as it needs an element and not a name.
  const [open, setOpen] = useState<'sheet' | 'dialog' | 'form' | 'panel' | null>(null);
  // The button that the menu belongs to, and at the same time the sign that the menu is open: null
  // takes it away. It is set from currentTarget, which is the button itself even if something
  // inside it was pressed.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const close = () => setOpen(null);
  return (
    <Panel title="Lembar, dialog, menu">
      <Row>
        <Button onClick={() => setOpen('sheet')}>Lembar</Button>
        <Button onClick={() => setOpen('dialog')}>Dialog</Button>
        <Button onClick={() => setOpen('form')}>Formulir</Button>
        <Button onClick={() => setOpen('panel')}>Panel</Button>
        <button type="button" className="min-h-14 px-3" onClick={(event) => setAnchor(event.currentTarget)}>
          Lainnya
        </button>
        <Button onClick={() => showToast('Pisang Goreng ditambahkan')}>Toast</Button>
      </Row>
      {open === 'sheet' && (
        <BottomSheet
          title="Kopi Susu"
          subtitle="Pilih variasi & tambahan"
          onClose={close}
          footer={
            <Button kind="aksi" className="w-full">
              Tambah ke Cart
            </Button>
          }
        >
          Isi lembar
        </BottomSheet>
      )}
      {open === 'form' && (
        <FormSheet
          size="small"
          title="Pemasok baru"
          saving={{ save: close, busy: false, error: 'Nama pemasok sudah dipakai.' }}
          onClose={close}
        >
          <TextField label="Nama" autoFocus value="" onChange={() => {}} />
          <TextField label="Nomor HP" type="tel" value="" onChange={() => {}} />
        </FormSheet>
      )}
      {open === 'panel' && (
        <DetailPanel
          title="Order #T1-20261204-0007"
          subtitle="04/12/2026 09.41"
          onClose={close}
          footer={<Button className="w-full">Cetak ulang</Button>}
        >
          Isi panel
        </DetailPanel>
      )}
      {open === 'dialog' && (
        <ConfirmDialog
          title="Kosongkan keranjang?"
          message="7 item akan dihapus."
          danger
          confirmLabel="Ya, kosongkan"
          onConfirm={close}
          onCancel={close}
        />
      )}
      {anchor && (
        <ActionMenu
          anchor={anchor}
          onClose={() => setAnchor(null)}
          groups={[
            [
              {
                id: 'cetak',
                label: 'Cetak ulang',
                description: 'Struk terakhir',
                icon: <Printer />,
                // Left empty because there is no receipt to print here. The menu is removed by
                // onClose, which drops the anchor, and not by the entry.
                onSelect: () => {},
              },
            ],
            [{ id: 'hapus', label: 'Hapus', danger: true, icon: <TrashSign />, onSelect: () => {} }],
          ]}
        />
      )}
    </Panel>
  );
}

function Pin() {
  // Starts with two digits so that the pad is seen partly filled, a state that lies between empty
  // and complete.
  const [pin, setPin] = useState('12');
  return <PinPad value={pin} onChange={setPin} />;
}

/**
 * Sets samples side by side and wraps them where the width runs out. The top margin skips a row
 * that is the first child of its parent, so it adds space between rows but none above the first.
 */
function Row({ children }: { children: ReactNode }) {
  return <div className="flex flex-wrap items-center gap-3 not-first:mt-4">{children}</div>;
}
