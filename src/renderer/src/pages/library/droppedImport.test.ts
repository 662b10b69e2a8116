import type { DragEvent } from 'react';
import { expect, test, vi } from 'vitest';
import type { DocumentSource } from '@/import/documentSource';
import { droppedImport } from './droppedImport';

const { toast } = vi.hoisted(() => ({ toast: vi.fn() }));
vi.mock('@/components/dialogs', () => ({ toast }));

test.each([
  [['a.docx'], 'a.docx', undefined],
  [['x.txt', 'a.docx', 'b.pdf', 'c.mp4'], 'a.docx', '“b.pdf”, “c.mp4”'],
  [['a.docx', 'b.dovra'], ['/b.dovra'], '“a.docx”'],
])('of %j, %j is imported and the rest is named', async (names, taken, rest) => {
  toast.mockClear();
  vi.stubGlobal('api', { filePath: async ({ name }: File) => `/${name}` });
  const files = names.map((name) => new File(['x'], name));
  const request = await droppedImport({ dataTransfer: { files } } as unknown as DragEvent);
  expect(Array.isArray(request) ? request : (request as DocumentSource).name).toEqual(taken);
  expect(toast.mock.calls).toEqual(
    rest ? [[`Documents are imported one at a time. Drop these again afterwards: ${rest}`]] : [],
  );
});
