import { HEADING_COLOR, LINK_COLOR, TEXT_COLOR } from '../shapes';
import type { Deck } from '../slide';
import { DRAWING, escapeXml, geometry, placeholder, plainBody, root, shapeTree } from './xml';

const ACCENTS = [1, 2, 3, 4, 5, 6].map((number) => `accent${number}="accent${number}"`).join(' ');
const COLOR_MAP = `<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" ${ACCENTS} hlink="hlink" folHlink="folHlink"/>`;
const BACKGROUND = '<p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>';

const title = (properties = '') => shapeTree(placeholder(2, 'Title', properties, plainBody('')));

/** Its first relationship is the layout. */
export const SLIDE_MASTER = root(
  'sldMaster',
  `<p:cSld>${BACKGROUND}${title(geometry([0.6, 0.32, 12.133, 0.8]))}</p:cSld>${COLOR_MAP}` +
    '<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst>' +
    '<p:txStyles><p:titleStyle><a:lvl1pPr algn="l"><a:defRPr sz="2400" b="1">' +
    '<a:solidFill><a:schemeClr val="tx1"/></a:solidFill><a:latin typeface="+mj-lt"/>' +
    '</a:defRPr></a:lvl1pPr></p:titleStyle><p:bodyStyle/><p:otherStyle/></p:txStyles>',
);

export const SLIDE_LAYOUT = root(
  'sldLayout',
  `<p:cSld name="Title Only">${title()}</p:cSld>`,
  'type="titleOnly"',
);

function notesTree(text: string, imageBox = '', textBox = ''): string {
  return shapeTree(
    placeholder(2, 'Slide image', imageBox) + placeholder(3, 'Notes', textBox, plainBody(text)),
  );
}

export const NOTES_MASTER = root(
  'notesMaster',
  `<p:cSld>${BACKGROUND}${notesTree('', geometry([0.75, 0.75, 6, 3.375]), geometry([0.75, 4.4, 6, 4.85]))}</p:cSld>` +
    `${COLOR_MAP}<p:notesStyle><a:lvl1pPr><a:defRPr sz="1200"/></a:lvl1pPr></p:notesStyle>`,
);

export const notesXml = (text: string) => root('notes', `<p:cSld>${notesTree(text)}</p:cSld>`);

/** What the person adds to the deck takes these fonts and colours. Links always do. */
export function themeXml({ font, accent }: Deck): string {
  const colors = Object.entries({
    dk1: HEADING_COLOR,
    lt1: 'FFFFFF',
    dk2: TEXT_COLOR,
    lt2: 'E2E8F0',
    accent1: accent,
    accent2: 'F59E0B',
    accent3: '22C55E',
    accent4: 'EF4444',
    accent5: '3B82F6',
    accent6: '64748B',
    hlink: LINK_COLOR,
    folHlink: LINK_COLOR,
  }).map(([name, color]) => `<a:${name}><a:srgbClr val="${color}"/></a:${name}>`);
  const faces = `<a:latin typeface="${escapeXml(font)}"/><a:ea typeface=""/><a:cs typeface=""/>`;
  const solid = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
  // The format wants three styles of each kind.
  const styles = Object.entries({
    fillStyleLst: solid,
    lnStyleLst: `<a:ln w="12700">${solid}</a:ln>`,
    effectStyleLst: '<a:effectStyle><a:effectLst/></a:effectStyle>',
    bgFillStyleLst: solid,
  }).map(([name, style]) => `<a:${name}>${style.repeat(3)}</a:${name}>`);
  return (
    `<a:theme ${DRAWING} name="Dovra"><a:themeElements><a:clrScheme name="Dovra">${colors.join('')}</a:clrScheme>` +
    `<a:fontScheme name="Dovra"><a:majorFont>${faces}</a:majorFont><a:minorFont>${faces}</a:minorFont></a:fontScheme>` +
    `<a:fmtScheme name="Dovra">${styles.join('')}</a:fmtScheme></a:themeElements></a:theme>`
  );
}
