import { withColor } from '@shared/annotations/colors';
import { toast } from '@/components/dialogs';
import { annotate } from '../../store';
import { samplePixel } from '../samplePixel';
import type { Pointer, Stage } from './gesture';

export async function pickColor(stage: Stage, press: Pointer): Promise<void> {
  const color = await samplePixel(stage.imageUrl, press.at);
  if (!color) return toast("Couldn't read that pixel", 'error');
  const { defaults, previousTool, setDefaults, updateSelected, setTool } = annotate();
  setDefaults({
    style: { ...defaults.style, stroke: color },
    textStyle: { ...defaults.textStyle, color },
    badge: { ...defaults.badge, color },
  });
  updateSelected((mark) => withColor(mark, color));
  setTool(previousTool);
}
