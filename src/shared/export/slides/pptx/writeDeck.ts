import type { Deck, Slide } from '../slide';
import { NOTES_MASTER, notesXml, SLIDE_LAYOUT, SLIDE_MASTER, themeXml } from './masters';
import { linksTo, Package } from './package';
import { slideXml } from './slideXml';
import { escapeXml, OPEN_XML, root } from './xml';

const FIRST_SLIDE_ID = 256;

/** The folder of each kind of part is its name in the plural. */
type Kind = 'slide' | 'slideLayout' | 'slideMaster' | 'notesSlide' | 'notesMaster';

const pathOf = (kind: Kind, number = 1) => `${kind}s/${kind}${number}.xml`;
const typeOf = (kind: string) => `officedocument.presentationml.${kind}`;
const to = (kind: Kind, number = 1): [string, string] => [kind, `../${pathOf(kind, number)}`];

/** The deck as a .pptx file of wide 16:9 slides. */
export function writeDeck(deck: Deck): Uint8Array {
  const file = new Package();
  addMasters(file, deck);
  const links = linksTo(
    ['slideMaster', pathOf('slideMaster')],
    ['notesMaster', pathOf('notesMaster')],
    ['theme', 'theme/theme1.xml'],
    ['presProps', 'presProps.xml'],
  );
  const slides = deck.slides.map((slide, at) => {
    addSlide(file, slide, at + 1, deck.font);
    return `<p:sldId id="${FIRST_SLIDE_ID + at}" r:id="${links.add('slide', pathOf('slide', at + 1))}"/>`;
  });
  const presentation =
    '<p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>' +
    '<p:notesMasterIdLst><p:notesMasterId r:id="rId2"/></p:notesMasterIdLst>' +
    `<p:sldIdLst>${slides.join('')}</p:sldIdLst>` +
    '<p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/>';
  file.add('ppt/presentation.xml', typeOf('presentation.main'), root('presentation', presentation), links);
  file.add('ppt/presProps.xml', typeOf('presProps'), root('presentationPr', ''));
  addProperties(file, deck);
  return file.zip(
    linksTo(
      ['officeDocument', 'ppt/presentation.xml'],
      ['core-properties', 'docProps/core.xml'],
      ['extended-properties', 'docProps/app.xml'],
    ),
  );
}

function addMasters(file: Package, deck: Deck): void {
  const add = (kind: Kind, xml: string, ...targets: [string, string][]) =>
    file.add(`ppt/${pathOf(kind)}`, typeOf(kind), xml, linksTo(...targets));
  add('slideMaster', SLIDE_MASTER, to('slideLayout'), ['theme', '../theme/theme1.xml']);
  add('slideLayout', SLIDE_LAYOUT, to('slideMaster'));
  // Masters may not share a theme.
  add('notesMaster', NOTES_MASTER, ['theme', '../theme/theme2.xml']);
  for (const number of [1, 2])
    file.add(`ppt/theme/theme${number}.xml`, 'officedocument.theme', themeXml(deck));
}

function addSlide(file: Package, slide: Slide, number: number, font: string): void {
  const links = linksTo(to('slideLayout'));
  const xml = slideXml(slide, {
    font,
    embed: (picture) => links.add('image', `../media/${file.addPicture(picture)}`),
    link: (address) => links.addLink(address),
  });
  if (slide.notes) {
    links.add(...to('notesSlide', number));
    const back = linksTo(to('notesMaster'), to('slide', number));
    file.add(`ppt/${pathOf('notesSlide', number)}`, typeOf('notesSlide'), notesXml(slide.notes), back);
  }
  file.add(`ppt/${pathOf('slide', number)}`, typeOf('slide'), xml, links);
}

function addProperties(file: Package, { title }: Deck): void {
  file.add(
    'docProps/core.xml',
    'package.core-properties',
    `<cp:coreProperties xmlns:cp="${OPEN_XML}/package/2006/metadata/core-properties" ` +
      `xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title>${escapeXml(title)}</dc:title></cp:coreProperties>`,
  );
  file.add(
    'docProps/app.xml',
    'officedocument.extended-properties',
    `<Properties xmlns="${OPEN_XML}/officeDocument/2006/extended-properties"><Company>Dovra</Company></Properties>`,
  );
}
