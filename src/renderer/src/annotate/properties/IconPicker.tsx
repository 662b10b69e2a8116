import { useState } from 'react';
import { SearchField } from '@/components/ui/SearchField';
import { Select } from '@/components/ui/Select';
import { useIcons } from '../icons';
import { Note, Option, RadioGroup } from './controls';
import { iconLabel, readRecent, remember, SETS, searchIcons } from './iconNames';

interface IconPickerProps {
  /** The chosen icon's name, or empty. */
  value: string;
  color: string;
  onPick: (name: string) => void;
}

const SET_NAMES = Object.keys(SETS);

export function IconPicker({ value, color, onPick }: IconPickerProps) {
  const icons = useIcons();
  const [text, setText] = useState('');
  const [set, setSet] = useState(SET_NAMES[0]!);
  if (!icons) return null;

  const all = Object.keys(icons);
  const searching = text.trim() !== '';
  const names = searching ? searchIcons(all, text) : SETS[set]!.split(' ').filter((name) => name in icons);
  const recent = searching ? [] : readRecent(all);

  const grid = (label: string, shown: string[]) => (
    <RadioGroup label={label} className="props-tiles props-icons">
      {shown.map((name) => {
        const Icon = icons[name]!;
        const pick = () => {
          remember(all, name);
          onPick(name);
        };
        return (
          <Option key={name} label={iconLabel(name)} chosen={name === value} onClick={pick}>
            <Icon size={18} color={color} />
          </Option>
        );
      })}
    </RadioGroup>
  );

  return (
    <>
      <SearchField
        aria-label="Search icons"
        placeholder={`Search ${all.length.toLocaleString()} icons`}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      {!searching && (
        <Select aria-label="Icon set" value={set} onChange={(event) => setSet(event.target.value)}>
          {SET_NAMES.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </Select>
      )}
      {names.length > 0 ? grid('Icons', names) : <Note>No icons match “{text}”.</Note>}
      {recent.length > 0 && (
        <>
          <span className="props-label">Recently used</span>
          {grid('Recent icons', recent)}
        </>
      )}
    </>
  );
}
