import { expect, test, vi } from 'vitest';
import { files } from '@/platform/files';
import { keepFilesInMemory } from '#test/files';
import { removeDocumentCopies, saveDocument } from './backup-folder';

test.each([
  ['a browser only downloads a document, and lets go of earlier copies', '', null, ['download/laporan.csv']],
  [
    'a device keeps all documents',
    'file:///storage/emulated/0/Documents/Sorvena',
    { namaBerkas: 'laporan.csv' },
    ['documents/Sorvena/lama.xlsx', 'documents/Sorvena/laporan.csv'],
  ],
])('%s; backups stay', async (_, address, saved, left) => {
  const { kept } = keepFilesInMemory();
  vi.spyOn(files, 'address').mockResolvedValue(address);
  const backup = 'documents/Sorvena/backup_20261223_094100.svbackup';
  kept.set(backup, 'cadangan').set('documents/Sorvena/lama.xlsx', 'lama');
  if (saved) expect(await saveDocument('laporan.csv', new Blob(['a']))).toMatchObject(saved);
  else expect(await saveDocument('laporan.csv', new Blob(['a']))).toBeNull();
  await removeDocumentCopies();
  expect([...kept.keys()].toSorted()).toEqual([backup, ...left].toSorted());
});
