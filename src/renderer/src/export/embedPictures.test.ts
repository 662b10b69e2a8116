import type { ExportImageRef } from '@shared/export/document';
import { expect, test } from 'vitest';
import { embedPictures } from './embedPictures';

const ref = (name: string): ExportImageRef => ({ name, width: 1, height: 1 });
const bytes = (length: number) => Uint8Array.from({ length }, (_, index) => (index * 89 + 250) % 256);

test('pictures stand in the text as data addresses, those that are gone as nothing', () => {
  const find = ({ name }: ExportImageRef) =>
    name === 'gone' ? null : { bytes: bytes(Number(name)), mime: 'image/png', width: 1, height: 1 };
  const names = ['5', 'gone', '4', '3', '300', '3', '0'];
  const page = embedPictures((src) => names.map((name) => `é“${src(ref(name))}”`).join('\n'), find);
  expect(new TextDecoder().decode(page)).toBe(
    names
      .map((name) => {
        const data = Buffer.from(bytes(Number(name) || 0)).toString('base64');
        return `é“${name === 'gone' ? '' : `data:image/png;base64,${data}`}”`;
      })
      .join('\n'),
  );
});
