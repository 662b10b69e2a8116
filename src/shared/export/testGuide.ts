import { defaultGuideSettings, defaultStepSettings } from '../defaults';
import type { Guide, Step, StepSettings } from '../records';
import { buildDocument, type DocumentInput } from './buildDocument';
import type { ExportDocument } from './document';

type StepFields = Partial<Omit<Step, 'settings'>> & { id: string; settings?: Partial<StepSettings> };

const TIME = '2026-01-01T00:00:00.000Z';

export function testStep({ settings, ...fields }: StepFields): Step {
  return {
    guideId: 'guide',
    parentId: null,
    orderIndex: 0,
    title: '',
    description: '',
    status: 'none',
    skipped: false,
    imagePath: null,
    originalImagePath: null,
    crop: null,
    click: null,
    annotations: [],
    capture: null,
    ocrText: null,
    deletedAt: null,
    createdAt: TIME,
    updatedAt: TIME,
    settings: { ...defaultStepSettings, ...settings },
    ...fields,
  };
}

export function testGuide(fields: Partial<Guide> = {}): Guide {
  return {
    id: 'guide',
    title: 'Guide',
    description: '',
    folderId: null,
    settings: defaultGuideSettings,
    tags: [],
    isFavorite: false,
    createdAt: TIME,
    updatedAt: TIME,
    ...fields,
  };
}

/** The document of steps in the order given; those with an image path have a picture of 800 × 600. */
export function testDocument(steps: StepFields[], input: Partial<DocumentInput> = {}): ExportDocument {
  const size = { width: 800, height: 600 };
  return buildDocument({
    guide: testGuide(),
    steps: steps.map((step, orderIndex) => testStep({ orderIndex, ...step })),
    globalPlaceholders: [],
    company: '',
    date: '01/02/2026',
    dateTime: '01/02/2026 10:00',
    image: ({ imagePath }) => (imagePath ? { name: `images/${imagePath}`, ...size } : null),
    sourceSize: () => size,
    ...input,
  });
}
