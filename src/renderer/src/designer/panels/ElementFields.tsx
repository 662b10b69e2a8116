import type {
  CoverElement,
  CoverImage,
  CoverLine,
  CoverShape,
  CoverTable,
  CoverText,
} from '@shared/export/template';
import type { RefObject } from 'react';
import {
  Captioned,
  Check,
  Color,
  LookEditor,
  Note,
  Num,
  optionsOf,
  PictureButton,
  PlaceholderMenu,
  Row,
  Segmented,
  Slider,
  TextLines,
} from '../controls';

const ALIGNS = optionsOf({ left: 'Left', center: 'Center', right: 'Right' });
const VALIGNS = optionsOf({ top: 'Top', middle: 'Middle', bottom: 'Bottom' });
const FITS = optionsOf({ contain: 'Fit', cover: 'Fill' });
const SHAPES = optionsOf({ rect: 'Rectangle', ellipse: 'Ellipse' });

interface FieldsProps<E> {
  element: E;
  update: (patch: Partial<E>) => void;
}

interface TextRef {
  textRef: RefObject<HTMLTextAreaElement | null>;
}

/** The settings that belong to an element's kind. */
export function ElementFields({ element, update, textRef }: FieldsProps<CoverElement> & TextRef) {
  switch (element.kind) {
    case 'text':
      return <TextFields element={element} update={update} textRef={textRef} />;
    case 'image':
      return <ImageFields element={element} update={update} />;
    case 'shape':
      return <ShapeFields element={element} update={update} />;
    case 'line':
      return <LineFields element={element} update={update} />;
    case 'table':
      return <TableFields element={element} update={update} />;
  }
}

function TextFields({ element, update, textRef }: FieldsProps<CoverText> & TextRef) {
  return (
    <>
      <Captioned
        caption="Text"
        aside={<PlaceholderMenu onPick={(token) => update({ text: element.text + token })} />}
      >
        <TextLines
          ref={textRef}
          label="Element text"
          value={element.text}
          onChange={(text) => update({ text })}
        />
      </Captioned>
      <LookEditor label="Element text" look={element.look} onChange={(look) => update({ look })} />
      <Segmented
        label="Horizontal alignment"
        value={element.align}
        options={ALIGNS}
        onChange={(align) => update({ align })}
      />
      <Segmented
        label="Vertical alignment"
        value={element.valign}
        options={VALIGNS}
        onChange={(valign) => update({ valign })}
      />
      <Row label="Line height">
        <Num
          label="Line height"
          value={element.lineHeight}
          min={0.8}
          max={3}
          step={0.05}
          onChange={(lineHeight) => update({ lineHeight })}
        />
      </Row>
      <Row label="Background">
        <Color
          label="Text background"
          value={element.background}
          allowNone
          onChange={(background) => update({ background })}
        />
      </Row>
    </>
  );
}

function ImageFields({ element, update }: FieldsProps<CoverImage>) {
  return (
    <>
      <Row label="Picture">
        <PictureButton label="Element picture" value={element.src} onChange={(src) => update({ src })} />
      </Row>
      <Segmented label="Picture fit" value={element.fit} options={FITS} onChange={(fit) => update({ fit })} />
      <Corners label="Picture radius" element={element} update={update} />
    </>
  );
}

function ShapeFields({ element, update }: FieldsProps<CoverShape>) {
  return (
    <>
      <Segmented
        label="Shape"
        value={element.shape}
        options={SHAPES}
        onChange={(shape) => update({ shape })}
      />
      <Row label="Fill">
        <Color label="Shape fill" value={element.fill} allowNone onChange={(fill) => update({ fill })} />
      </Row>
      <Row label="Outline">
        <Color
          label="Shape outline"
          value={element.stroke}
          allowNone
          onChange={(stroke) => update({ stroke })}
        />
        <Num
          label="Outline width"
          value={element.strokeWidth}
          min={0}
          max={20}
          step={0.25}
          unit="pt"
          onChange={(strokeWidth) => update({ strokeWidth })}
        />
      </Row>
      {element.shape === 'rect' && <Corners label="Shape radius" element={element} update={update} />}
      <Row label="Opacity">
        <Slider
          label="Shape opacity"
          value={Math.round(element.opacity * 100)}
          min={5}
          max={100}
          onChange={(percent) => update({ opacity: percent / 100 })}
        />
      </Row>
    </>
  );
}

function Corners({ label, element, update }: FieldsProps<{ radius: number }> & { label: string }) {
  return (
    <Row label="Rounded corners">
      <Num
        label={label}
        value={element.radius}
        min={0}
        max={50}
        step={0.5}
        unit="mm"
        onChange={(radius) => update({ radius })}
      />
    </Row>
  );
}

function LineFields({ element, update }: FieldsProps<CoverLine>) {
  return (
    <>
      <Row label="Color">
        <Color label="Line color" value={element.stroke} onChange={(stroke) => update({ stroke })} />
      </Row>
      <Row label="Width">
        <Num
          label="Line width"
          value={element.strokeWidth}
          min={0.25}
          max={20}
          step={0.25}
          unit="pt"
          onChange={(strokeWidth) => update({ strokeWidth })}
        />
      </Row>
      <Check label="Dashed" checked={element.dashed} onChange={(dashed) => update({ dashed })} />
    </>
  );
}

function TableFields({ element, update }: FieldsProps<CoverTable>) {
  return (
    <>
      <Note>Shows the Document info fields: number, revision, dates, owner and approver.</Note>
      <LookEditor label="Table text" look={element.look} onChange={(look) => update({ look })} />
      <Row label="Label cells">
        <Color label="Label cell color" value={element.accent} onChange={(accent) => update({ accent })} />
      </Row>
    </>
  );
}
