import { Document, Footer, Header, type ISectionOptions, Paragraph } from 'docx';
import { xmlData } from '../../xmlText';
import type { PictureLookup } from '../picture';
import { fillPlaceholders } from '../richtext';
import { bandTable } from './bandTable';
import { bodyBlocks } from './body';
import { type WordContent, wordContext } from './context';
import { coverBlocks } from './cover';
import { type PagePainters, pageLayer } from './pageLayer';
import { estimatePageNumbers } from './pageNumbers';
import { bodyPage, coverPage } from './pageSetup';
import { numbering, styles } from './styles';

export interface DocxInput extends WordContent {
  image: PictureLookup;
  painters: PagePainters;
}

/** The guide as a Word document in a page design. */
export async function renderDocx({ image, painters, ...content }: DocxInput): Promise<Uint8Array> {
  const context = wordContext(xmlData(content), image);
  const { doc, template, values, media } = context;
  const { cover, page } = template;
  const [graphics, pageColor, watermark] = await Promise.all([
    cover.enabled ? painters.paintCoverGraphics(template) : null,
    painters.paintPageLayer(template, '', true),
    painters.paintPageLayer(template, fillPlaceholders(page.watermark.text, values), false),
  ]);
  const watermarkLayer = () =>
    pageLayer(context, watermark, { behind: page.watermark.placement === 'behind', zIndex: 2 });

  // Layers stand in the header, so one copy of each picture serves every page.
  const layers = [...pageLayer(context, pageColor), ...watermarkLayer()];
  const sections: ISectionOptions[] = [
    {
      properties: { page: bodyPage(template) },
      headers: { default: new Header({ children: [...layers, ...bandTable(context, 'header')] }) },
      footers: { default: new Footer({ children: bandTable(context, 'footer') }) },
      children: bodyBlocks(context),
    },
  ];
  if (cover.enabled) {
    const decorations = cover.pageBorder ? watermarkLayer() : [];
    sections.unshift({
      properties: { page: coverPage(template) },
      headers: { default: new Header({ children: [...decorations, new Paragraph({})] }) },
      footers: { default: new Footer({ children: [new Paragraph({})] }) },
      children: coverBlocks(context, graphics),
    });
  }
  return media.pack(
    new Document({
      title: doc.title,
      creator: 'Dovra',
      lastModifiedBy: 'Dovra',
      // Without it the contents and "[[Pages]]" stay blank until the person updates the fields.
      pageNumbers: estimatePageNumbers,
      styles: styles(context),
      numbering,
      sections,
    }),
  );
}
