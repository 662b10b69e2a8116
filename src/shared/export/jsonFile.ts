import type { ExportDocument, ExportStep } from './document';

/** The guide as structured data for other programs. */
export function renderJson(doc: ExportDocument, generator: string): string {
  const { title, date, introHtml, introMarkdown, introText, steps } = doc;
  const guide = {
    format: 'dovra-guide',
    version: 1,
    generator,
    title,
    date,
    intro: { html: introHtml, markdown: introMarkdown, text: introText },
    steps: steps.map(stepData),
  };
  return `${JSON.stringify(guide, null, 2)}\n`;
}

function stepData(step: ExportStep) {
  return {
    id: step.id,
    number: step.number || null,
    depth: step.depth,
    contentBlock: step.content,
    title: step.title,
    description: { html: step.html, markdown: step.markdown, text: step.text },
    callouts: step.blocks.map(({ type, position, title, html, markdown }) => ({
      type,
      position,
      title,
      html,
      markdown,
    })),
    image: step.image && { name: step.image.name, width: step.image.width, height: step.image.height },
    alt: step.alt,
    branches: step.branches,
    hotspot: step.hotspot,
  };
}
