import type { Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';

const MENU = '/api/v1/mobile/sync/menu/items/:item/images';

export const pictureRoutes: Routes = {
  /** The same picture sent again, because the answer was lost, is the same picture here. */
  [`POST ${MENU}/upload`]: asTablet(({ params, form }, { sync }) => {
    const id = `foto-${form!.get('kunci_unggah') as string}`;
    let picture = sync.records.find('menu_images', id)?.data;
    if (!picture) {
      const path = `uploads/menu/${id}`;
      const [image_url, thumb_url] = [`${path}.jpg`, `${path}-kecil.jpg`];
      const picked = form!.get('images') as File;
      sync.pictures.set(image_url, picked).set(thumb_url, picked);
      const others = sync.records.rows('menu_images').filter(({ item_id }) => item_id === params.item);
      picture = {
        id,
        item_id: params.item,
        jalur_server: image_url,
        jalur_thumb: thumb_url,
        sort_order: others.length,
        is_primary: others.length === 0 ? 1 : 0,
      };
      sync.records.store('menu_images', picture);
    }
    const { jalur_server: image_url, jalur_thumb: thumb_url } = picture;
    return { body: { data: [{ id, image_url, thumb_url }] } };
  }),

  [`PATCH ${MENU}/:picture/utama`]: asTablet(({ params }, { sync: { records } }) => {
    if (!records.find('menu_images', params.picture)) return { status: 404 };
    for (const { id, item_id } of records.rows('menu_images')) {
      if (item_id === params.item) {
        records.change('menu_images', id, { is_primary: id === params.picture ? 1 : 0 });
      }
    }
    return { body: { data: null } };
  }),

  /** Where the photo stood for its item, the next one does. */
  [`DELETE ${MENU}/:picture`]: asTablet(({ params }, { sync: { records } }) => {
    const removed = records.find('menu_images', params.picture)?.data;
    if (!removed) return { status: 404 };
    records.remove('menu_images', params.picture);
    const next = records.rows('menu_images').find(({ item_id }) => item_id === params.item);
    if (removed.is_primary && next) records.change('menu_images', next.id, { is_primary: 1 });
    return { body: { data: null } };
  }),

  'POST /api/v1/mobile/sync/expenses/:expense/images/upload': asTablet(({ params, form }, { sync }) => {
    if (!sync.records.find('expenses', params.expense)) return { status: 404 };
    const foto_url = `uploads/belanja/${params.expense}.jpg`;
    sync.pictures.set(foto_url, form!.get('image') as File);
    sync.records.change('expenses', params.expense, { foto_url });
    return { body: { data: { foto_url } } };
  }),

  /** Pictures need no token: their names can't be guessed. */
  'GET /uploads/:kind/:file': ({ path }, { sync }) => {
    const picture = sync.pictures.get(path.slice(1));
    return picture ? { body: picture } : { status: 404 };
  },
};
