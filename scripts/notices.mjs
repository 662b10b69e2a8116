// Writes build/THIRD_PARTY_NOTICES.txt: the licences of every package that the application ships with.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const LICENCE_FILE = /^(licen[cs]e|copying|notice|ofl)\b/i;
const LINE = '-'.repeat(80);

/** Null for a package of another operating system, which is not installed here. */
function notice([folder, { version }]) {
  let manifest;
  try {
    manifest = JSON.parse(readFileSync(`${root}/${folder}/package.json`, 'utf8'));
  } catch {
    return null;
  }
  const texts = readdirSync(`${root}/${folder}`)
    .filter((name) => LICENCE_FILE.test(name))
    .sort()
    .map((name) => readFileSync(`${root}/${folder}/${name}`, 'utf8').replaceAll('\r\n', '\n').trim());
  const { name, license, author } = manifest;
  const by = typeof author === 'object' ? author.name : author;
  const title = `${name} ${version} (${license?.type ?? license ?? 'see below'})`;
  return [title, ...(texts.length > 0 ? texts : [by ? `Copyright ${by}` : '']).filter(Boolean)].join('\n\n');
}

const { packages } = JSON.parse(readFileSync(`${root}/package-lock.json`, 'utf8'));
const notices = Object.entries(packages)
  .filter(([folder, { dev }]) => folder && !dev)
  .map(notice)
  .filter(Boolean)
  .sort();
const dictionary = readFileSync(`${root}/build/dictionary/LICENSE`, 'utf8').trim();
notices.push(`English dictionary of the spell checker\n\n${dictionary}`);
// The AAC encoder's package names only its own licence, not that of the code compiled into it.
const ffmpeg = readFileSync(`${root}/build/ffmpeg/NOTICE`, 'utf8').trim();
notices.push(`FFmpeg (LGPL-2.1-or-later)\n\n${ffmpeg}`);
// PDF.js keeps the licences of its encodings and decoders beside them.
const parts = ['cmaps/LICENSE', 'wasm/LICENSE_OPENJPEG', 'wasm/LICENSE_PDFJS_OPENJPEG', 'wasm/LICENSE_JBIG2'];
const licences = parts.map((part) => readFileSync(`${root}/node_modules/pdfjs-dist/${part}`, 'utf8').trim());
notices.push(['Encodings and decoders in pdfjs-dist', ...licences].join('\n\n'));
const text = [`Dovra is made with the following packages. We thank their authors.`, ...new Set(notices)];
writeFileSync(`${root}/build/THIRD_PARTY_NOTICES.txt`, `${text.join(`\n\n${LINE}\n\n`)}\n`);
console.log(`${notices.length} notices`);
