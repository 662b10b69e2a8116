import type { BlurMark, ClickMarker } from '@shared/annotations';
import { OUTLINE_PAD } from '@shared/capture/markers';
import type { Callout, Guide } from '@shared/records';
import { centerOf, growRect } from '@shared/rects';
import { drawSampleScreen, type SampleScreen } from './drawSampleScreen';

interface SampleStep {
  title: string;
  description: string;
  callout?: Omit<Callout, 'id'>;
  screen: SampleScreen;
}

const STEPS: SampleStep[] = [
  {
    title: 'Click "Invite people"',
    description: '<p>It’s in the top-right corner of the dashboard.</p>',
    screen: {
      title: 'Dashboard',
      rows: ['Welcome back. You have 3 projects.', 'Last sign-in: today'],
      button: { x: 1040, y: 112, width: 170, height: 44, label: 'Invite people' },
    },
  },
  {
    title: 'Enter their email and click "Send invite"',
    description: '<p>Pick the role they need. Editors can change projects; viewers can only look.</p>',
    callout: {
      type: 'info',
      position: 'after-title',
      title: 'Tip',
      description: 'Invite several people at once by separating emails with commas.',
    },
    screen: {
      title: 'Invite people',
      rows: ['Email address', 'Role: Editor'],
      secret: 'maya.lind@example.com',
      button: { x: 288, y: 330, width: 160, height: 44, label: 'Send invite' },
    },
  },
  {
    title: 'Click "Done"',
    description: '<p>They’ll get an email with a link to join.</p>',
    screen: {
      title: 'Team',
      rows: ['Maya Lind — invited', 'Tom Okafor — admin'],
      button: { x: 1040, y: 112, width: 170, height: 44, label: 'Done' },
    },
  },
];

/** Over the drawn address. */
const BLUR: Omit<BlurMark, 'id'> = {
  kind: 'blur',
  x: 284,
  y: 262,
  width: 260,
  height: 30,
  reason: 'email',
  mode: 'blur',
};

/** Makes a finished guide to explore: real steps with click points, marks, a callout and a blur. */
export async function createSampleGuide(): Promise<Guide> {
  const pictures = await Promise.all(STEPS.map(({ screen }) => drawSampleScreen(screen)));
  const guide = await api.guides.create({ title: 'Invite a teammate (sample)', folderId: null });
  await api.guides.update(guide.id, {
    description:
      '<p>A sample guide made by Dovra. Open it to see steps, callouts, annotations and blurs, then try <strong>Export</strong> or <strong>Guide Me</strong>.</p>',
  });

  // Only steps bring pictures into a guide: these three go once the finished ones use theirs.
  const carriers = await api.steps.addImages(guide.id, pictures, null);
  for (const [place, step] of STEPS.entries())
    await addStep(guide.id, step, carriers[place]?.imagePath ?? null);
  await api.steps.trash(carriers.map(({ id }) => id));

  const steps = await api.steps.list(guide.id);
  const withAddress = steps.find(({ title }) => title.startsWith('Enter'));
  if (withAddress)
    await api.steps.setImageEdits(withAddress.id, {
      annotations: [...withAddress.annotations, { ...BLUR, id: crypto.randomUUID() }],
      crop: null,
    });
  await api.guides.setTags([guide.id], { add: ['sample'] });
  return guide;
}

async function addStep(guideId: string, step: SampleStep, imagePath: string | null): Promise<void> {
  const { label, ...bounds } = step.screen.button;
  const marker: ClickMarker = {
    kind: 'click-marker',
    id: crypto.randomUUID(),
    ...growRect(bounds, OUTLINE_PAD),
    shape: 'outline',
    size: 40,
    fill: 'transparent',
    stroke: '#f59e0b',
  };
  await api.steps.create(guideId, {
    title: step.title,
    description: step.description,
    imagePath,
    click: centerOf(bounds),
    capture: { app: 'acme.exe', element: { name: label, controlType: 'Button', bounds } },
    annotations: [marker],
    settings: step.callout && { textBlocks: [{ id: crypto.randomUUID(), ...step.callout }] },
  });
}
