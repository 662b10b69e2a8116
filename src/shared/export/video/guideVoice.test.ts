import { expect, test } from 'vitest';
import { defaultVoice } from './guideVoice';

const voices = [
  { id: 'odd', name: 'Odd', language: 'chr-US-Qaaa-x-west' },
  ...['ar', 'ba', 'cmn', 'en-us', 'fa', 'ja', 'ru'].map((language) => ({ id: language, name: '', language })),
];

test.each([
  ['Open the menu. Choose “日本語” in the list.', ''],
  ['', ''],
  ['12 …', ''],
  ['انقر على Settings', 'ar'],
  ['「Microsoft Outlook」を開く 保存', 'ja'],
  ['保存文件', 'cmn'],
  ['Нажмите «Сохранить»', 'ru'],
])('the default voice for %j is %j', (text, voice) => {
  expect(defaultVoice(text, voices)).toBe(voice);
});

test('says so when no voice can read the text', () => {
  expect(() => defaultVoice('שמור את הקובץ', voices)).toThrow('no voice for Hebrew');
});
