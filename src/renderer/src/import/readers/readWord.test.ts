import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { readWord } from './readWord';

test('a picture that is damaged, or whose crop cannot be applied, is left out', async () => {
  const png = new Uint8Array(24);
  png.set(strToU8('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\x01\0\0\0\x01', true));
  const names = ['damaged', 'good'];
  // Node has no canvas to apply it with.
  const cropped = '<pic:blipFill><a:blip r:embed="good"/><a:srcRect l="25000"/></pic:blipFill>';
  const ids = names.map((name) => `<Relationship Id="${name}" Target="media/${name}.png"/>`);
  const runs = names.map((name) => `<w:r><a:blip r:embed="${name}"/></w:r>`);
  const { blocks, images } = await readWord(
    zipSync({
      'word/document.xml': strToU8(`<w:body><w:p>${runs.join('')}<w:r>${cropped}</w:r></w:p></w:body>`),
      'word/_rels/document.xml.rels': strToU8(ids.join('')),
      'word/media/damaged.png': png.subarray(0, 8),
      'word/media/good.png': png,
    }),
  );
  expect(blocks).toEqual([{ kind: 'image', image: 1 }]);
  expect(images[1]).toEqual({ bytes: png, mime: 'image/png' });
});
