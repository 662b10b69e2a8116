import {
  FRAME_BACKGROUNDS,
  type ImageFrame,
  type ImageLook,
  isPlainLook,
  plainLook,
} from '@shared/annotations/imageLook';
import type { Turn } from '@shared/annotations/imageTransform';
import type { Step } from '@shared/records';
import {
  Layers,
  RotateCcw,
  RotateCw,
  TrianglesCenterlineDashedHorizontal,
  TrianglesCenterlineDashedVertical,
} from 'lucide-react';
import { useState } from 'react';
import { Checkbox } from '@/components/ui/Checkbox';
import { IconButton } from '@/components/ui/IconButton';
import { Spinner } from '@/components/ui/Spinner';
import { attempt } from '@/lib/actions';
import { frameAllSteps } from '../actions/otherSteps';
import { turnImage } from '../actions/turnImage';
import { annotate, useAnnotate } from '../store';
import { ActionButton, LinkButton, Option, PercentSlider, RadioGroup, Section, Segments } from './controls';

const TURNS = [
  ['rotate-left', 'Rotate left', RotateCcw],
  ['rotate-right', 'Rotate right', RotateCw],
  ['flip-horizontal', 'Flip horizontally', TrianglesCenterlineDashedVertical],
  ['flip-vertical', 'Flip vertically', TrianglesCenterlineDashedHorizontal],
] as const;

const FRAME_STYLES = [
  ['none', 'None'],
  ['border', 'Border'],
  ['background', 'Backdrop'],
  ['window', 'Window'],
] as const;

export function ImageTools({ step }: { step: Step }) {
  const [turning, setTurning] = useState(false);

  async function run(turn: Turn): Promise<void> {
    setTurning(true);
    await attempt(() => turnImage(step, turn));
    setTurning(false);
  }

  return (
    <Section title={<>Image {turning && <Spinner size={12} />}</>}>
      <div className="props-buttons">
        {TURNS.map(([turn, label, Icon]) => (
          <IconButton
            key={turn}
            label={label}
            className="props-check"
            disabled={turning}
            onClick={() => run(turn)}
          >
            <Icon />
          </IconButton>
        ))}
      </div>
      <LookControls />
      <FrameControls />
    </Section>
  );
}

function LookControls() {
  const look = useAnnotate((state) => state.look);
  const set = (patch: Partial<ImageLook>) => annotate().setLook({ ...look, ...patch });
  return (
    <>
      <PercentSlider
        label="Brightness"
        min={50}
        max={150}
        value={look.brightness}
        onChange={(brightness) => set({ brightness })}
      />
      <PercentSlider
        label="Contrast"
        min={50}
        max={150}
        value={look.contrast}
        onChange={(contrast) => set({ contrast })}
      />
      <PercentSlider
        label="Saturation"
        min={0}
        max={200}
        value={look.saturation}
        onChange={(saturation) => set({ saturation })}
      />
      <div className="props-ends">
        <Checkbox checked={look.grayscale} onChange={(grayscale) => set({ grayscale })}>
          Black and white
        </Checkbox>
        <LinkButton disabled={isPlainLook(look)} onClick={() => set(plainLook)}>
          Reset
        </LinkButton>
      </div>
    </>
  );
}

function FrameControls() {
  const frame = useAnnotate((state) => state.frame);
  const set = (patch: Partial<ImageFrame>) => annotate().setFrame({ ...frame, ...patch });
  const hasBackdrop = frame.style === 'background' || frame.style === 'window';
  return (
    <>
      <span className="props-label">Frame (shown in the guide and exports)</span>
      <Segments
        label="Frame"
        value={frame.style}
        options={FRAME_STYLES}
        onChange={(style) => set({ style })}
      />
      {hasBackdrop && (
        <>
          <RadioGroup label="Frame background" className="props-swatches">
            {FRAME_BACKGROUNDS.map(({ key, label, colors }) => (
              <Option
                key={key}
                label={label}
                chosen={key === frame.background}
                className="props-swatch"
                style={{ backgroundImage: `linear-gradient(135deg, ${colors.join(', ')})` }}
                onClick={() => set({ background: key })}
              />
            ))}
          </RadioGroup>
          <PercentSlider
            label="Padding"
            min={10}
            max={150}
            scale={10}
            value={frame.padding}
            onChange={(padding) => set({ padding })}
          />
        </>
      )}
      {frame.style !== 'none' && (
        <PercentSlider
          label="Corners"
          min={0}
          max={60}
          scale={10}
          value={frame.radius}
          onChange={(radius) => set({ radius })}
        />
      )}
      {hasBackdrop && (
        <Checkbox checked={frame.shadow} onChange={(shadow) => set({ shadow })}>
          Shadow
        </Checkbox>
      )}
      <div>
        <ActionButton icon={<Layers />} onClick={frameAllSteps}>
          Use this frame for every screenshot in the guide
        </ActionButton>
      </div>
    </>
  );
}
