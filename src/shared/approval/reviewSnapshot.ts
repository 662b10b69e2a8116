import { branchSentence } from '../export/branches';
import type { ExportDocument, ExportImageRef } from '../export/document';
import { htmlToText } from '../export/richtext';
import type { SopInfo } from '../export/sop';
import type { ReviewSnapshot } from './requests';

/** The plain copy of an exported guide that an e-mailed reviewer reads. */
export function reviewSnapshot(
  doc: ExportDocument,
  sop: SopInfo,
  imageSrc: (image: ExportImageRef) => string,
): ReviewSnapshot {
  return {
    title: doc.title,
    intro: [doc.introText, ...documentInformation(sop)].join('\n\n'),
    steps: doc.steps.map(({ number, title, text, branches, image, blocks }) => ({
      title: number ? `${number}. ${title}` : title,
      text: [text, ...branches.map(branchSentence)].filter(Boolean).join('\n\n'),
      image: image && imageSrc(image),
      blocks: blocks.map((block) => ({ title: block.title || block.type, text: htmlToText(block.html) })),
    })),
  };
}

function documentInformation({ revisions, signoff, ...texts }: SopInfo): string[] {
  return [
    ...Object.entries(texts)
      .filter(([, value]) => value)
      .map(([name, value]) => `${name.replace(/[A-Z]/g, ' $&')}: ${htmlToText(value)}`),
    ...revisions.map((row) => `Revision ${row.revision} · ${row.date} · ${row.author}: ${row.change}`),
    ...signoff.filter((row) => row.name).map((row) => `${row.role}: ${row.name} ${row.date}`),
  ];
}
