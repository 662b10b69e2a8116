import { processName } from '../processes';
import { processOf, type Ref } from './bus';
import { busMap } from './busMaps';
import { base, type Toolkit } from './toolkits/base';
import { chromium } from './toolkits/chromium';
import { firefox } from './toolkits/firefox';
import { gtk3 } from './toolkits/gtk3';
import { gtk4 } from './toolkits/gtk4';
import { libreoffice } from './toolkits/libreoffice';
import { qt } from './toolkits/qt';
import { web } from './toolkits/web';
import { toolkitNameOf } from './tree';

/** By what programs call theirs. */
const TOOLKITS: Record<string, Toolkit> = {
  Chromium: chromium,
  Gecko: firefox,
  GTK: gtk4,
  gtk: gtk3,
  Qt: qt,
  WebKitGTK: web,
};

const offices = busMap<boolean>();

/** LibreOffice calls its toolkit like that of the widgets between its own controls. */
async function isLibreOffice(program: string): Promise<boolean> {
  const known = offices.get(program) ?? processName(await processOf(program)).startsWith('soffice');
  offices.set(program, known);
  return known;
}

export async function toolkitOf(ref: Ref): Promise<Toolkit> {
  if (await isLibreOffice(ref[0])) return libreoffice;
  return TOOLKITS[await toolkitNameOf(ref)] ?? base;
}
