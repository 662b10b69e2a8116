// What PDF.js needs for some PDFs only. It creates these classes, and asks them for files by name.

/** Small files must not become data addresses, which the page policy lets nobody fetch. */
const addresses = import.meta.glob<string>('./{cmaps/*.bcmap,wasm/{openjpeg,jbig2}.wasm}', {
  base: '../../../../node_modules/pdfjs-dist',
  query: '?url&no-inline',
  import: 'default',
  eager: true,
});

async function read(path: string): Promise<Uint8Array> {
  const response = await fetch(addresses[path]!);
  return new Uint8Array(await response.arrayBuffer());
}

/** The encodings of Chinese, Japanese and Korean text that PDFs only name. */
export class CMapReaderFactory {
  async fetch({ name }: { name: string }) {
    return { cMapData: await read(`./cmaps/${name}.bcmap`), isCompressed: true };
  }
}

/** The decoders of JPEG 2000 and of scans. */
export class WasmFactory {
  fetch({ filename }: { filename: string }) {
    return read(`./wasm/${filename}`);
  }
}
