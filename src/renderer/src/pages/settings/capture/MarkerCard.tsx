import type { CursorType } from '@shared/annotations';
import type { ClickMarkerPreferences } from '@shared/capture/preferences';
import { ColorInput } from '@/components/ui/ColorInput';
import { useSettings } from '@/stores/settings';
import { Card, NumberField, Row } from '../layout';
import { SelectField } from '../SelectField';
import { ToggleRow } from '../ToggleRow';
import { toFill, toHex } from './markerColors';
import { saveCapture } from './saveCapture';

const SHAPES: readonly (readonly [ClickMarkerPreferences['shape'], string])[] = [
  ['outline', 'Outline the control'],
  ['circle', 'Circle'],
  ['rect', 'Square'],
];

const CURSORS: readonly (readonly [CursorType, string])[] = [
  ['windows-pointer', 'Windows pointer'],
  ['windows-hand', 'Windows hand'],
  ['mac-pointer', 'Mac pointer'],
  ['mac-hand', 'Mac hand'],
  ['text', 'Text'],
];

/** What is drawn at the click point. */
export function MarkerCard() {
  const { markClick, showCursor, hotkeyMarksCursor, simpleCaptureConfirm } = useSettings(
    ({ settings }) => settings.capture,
  );
  const saveMarker = (change: Partial<ClickMarkerPreferences>) => saveCapture({ markClick: change });
  return (
    <Card title="Click marker and cursor">
      <ToggleRow
        title="Mark clicked area"
        description="Draws a shape where you clicked. You can edit or remove it in each screenshot."
        checked={markClick.enabled}
        onChange={(enabled) => saveMarker({ enabled })}
      />
      {markClick.enabled && (
        <>
          <Row
            indent
            title="Shape"
            description="“Outline the control” traces the clicked button or field when Windows reports its size."
          >
            <SelectField
              label="Marker shape"
              value={markClick.shape}
              options={SHAPES}
              onChange={(shape) => saveMarker({ shape })}
            />
          </Row>
          {markClick.shape !== 'outline' && (
            <Row indent title="Size">
              <NumberField
                label="Marker size"
                value={markClick.size}
                min={10}
                max={200}
                unit="px"
                onChange={(size) => saveMarker({ size })}
              />
            </Row>
          )}
          <Row indent title="Colors" description="Fill (shown see-through) and border.">
            <ColorInput
              label="Marker fill color"
              value={toHex(markClick.color)}
              onCommit={(color) => saveMarker({ color: toFill(color) })}
            />
            <ColorInput
              label="Marker border color"
              value={toHex(markClick.borderColor)}
              onCommit={(borderColor) => saveMarker({ borderColor })}
            />
          </Row>
        </>
      )}
      <ToggleRow
        title="Show cursor"
        description="Draws a mouse cursor at the click point."
        checked={showCursor.enabled}
        onChange={(enabled) => saveCapture({ showCursor: { enabled } })}
      />
      {showCursor.enabled && (
        <Row indent title="Cursor style">
          <SelectField
            label="Cursor type"
            value={showCursor.type}
            options={CURSORS}
            onChange={(type) => saveCapture({ showCursor: { type } })}
          />
        </Row>
      )}
      <ToggleRow
        title="Hotkey captures mark the cursor"
        description="Screenshots taken with the capture hotkey mark where the cursor was."
        checked={hotkeyMarksCursor}
        onChange={(on) => saveCapture({ hotkeyMarksCursor: on })}
      />
      <ToggleRow
        title="Choose an area for single screenshots"
        label="Choose area for simple screenshots"
        description="Off: the Screenshot button grabs the whole screen right away."
        checked={simpleCaptureConfirm}
        onChange={(on) => saveCapture({ simpleCaptureConfirm: on })}
      />
    </Card>
  );
}
