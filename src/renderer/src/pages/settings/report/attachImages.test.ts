import { expect, test } from 'vitest';
import { attachImages } from './attachImages';

const MB = 1024 * 1024;
const files = (count: number, megabytes: number) =>
  Array.from({ length: count }, (_, n) => new File([new Uint8Array(megabytes * MB)], `${n}.png`));
const read = async (file: File) => new Uint8Array(await file.arrayBuffer());

test('pictures join those already attached, up to five', async () => {
  const two = await attachImages([], files(2, 0), read);
  const five = await attachImages(two, files(3, 0), read);
  expect(five.slice(0, 2)).toEqual(two);
  expect(new Set(five.map(({ id }) => id)).size).toBe(5);
  await expect(attachImages(two, files(4, 0), read)).rejects.toThrow(
    'Attach up to 5 images. Remove one before adding another.',
  );
});

test('pictures may hold 5 MB each and 15 MB together', async () => {
  const three = await attachImages([], files(3, 5), read);
  const tooLarge = 'Attached images must total 15 MB or less.';
  await expect(attachImages([], files(1, 5.1), read)).rejects.toThrow(tooLarge);
  await expect(attachImages(three, files(1, 0.1), read)).rejects.toThrow(tooLarge);
});
