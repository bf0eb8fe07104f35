/*
 * Shows the controls for choosing and searching, along with progress bars and native time and date
 * inputs. The two colour-mode pills share one state and the three search fields share another, so
 * a change in one appears in the rest. The toggle groups get only a default value and keep their
 * choice themselves. The mode chosen here stays in this component and does not touch the page's
 * own.
 */
import { Monitor, Moon, Sun } from 'lucide-react';
import { useState } from 'react';
import { FormLabel } from '#page/kit/components/form-label.tsx';
import { IconPillToggle } from '#page/kit/components/icon-pill-toggle.tsx';
import { Progress } from '#page/kit/components/progress.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { ToggleGroup, ToggleGroupItem } from '#page/kit/components/toggle-group.tsx';

/**
 * `as const` keeps the values literal, so the type of the state below follows from this list: a
 * mode added here is accepted there too.
 */
const MODES = [
  { value: 'light', label: 'Light', icon: Sun },
  { value: 'dark', label: 'Dark', icon: Moon },
  { value: 'system', label: 'System', icon: Monitor },
] as const;
/**
 * Each name is key, value and label at once. The second toggle group disables 'Fri'.
 */
const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri'];

export default function ChoicesAndSearch() {
  const [mode, setMode] = useState<(typeof MODES)[number]['value']>('light');
  // One string for all three search fields, which get it by spreading `search`.
  const [query, setQuery] = useState('');
  const search = {
    value: query,
    // Asks only for `target.value`, so a plain object of that shape fits as well as a real change
    // event.
    onChange: (change: { target: { value: string } }) => setQuery(change.target.value),
    clearOnEscape: true,
  };
  return (
    <>
      <div className="flex flex-wrap items-center gap-6">
        <IconPillToggle
          aria-label="Colour mode"
          value={mode}
          options={MODES}
          onValueChange={setMode}
        />
        <div className="w-60">
          <IconPillToggle
            aria-label="Colour mode, wide"
            layoutId="wide"
            className="w-full"
            value={mode}
            options={MODES}
            onValueChange={setMode}
          />
        </div>
        <ToggleGroup type="single" defaultValue="Mon" aria-label="One day">
          {DAYS.map((day) => (
            <ToggleGroupItem key={day} value={day}>
              {day}
            </ToggleGroupItem>
          ))}
        </ToggleGroup>
        <ToggleGroup type="multiple" defaultValue={['Tue', 'Wed']} aria-label="Several days">
          {DAYS.map((day) => (
            <ToggleGroupItem key={day} value={day} disabled={day === 'Fri'}>
              {day}
            </ToggleGroupItem>
          ))}
        </ToggleGroup>
      </div>
      <div className="flex flex-wrap items-center gap-6">
        <div className="w-60">
          <SearchInput {...search} />
        </div>
        <div className="w-60">
          <SearchInput {...search} color="subtle-default" placeholder="Search files" />
        </div>
        <SearchInput {...search} variant="icon" placeholder="Search sessions" />
      </div>
      <div className="flex flex-wrap items-center gap-6">
        {[0, 35, 100].map((value) => (
          <div key={value} className="w-40">
            <Progress value={value} aria-label={`Download at ${value} %`} />
          </div>
        ))}
        <FormLabel htmlFor="gallery-time">Time</FormLabel>
        <input id="gallery-time" type="time" />
        <FormLabel htmlFor="gallery-date">Date, disabled</FormLabel>
        <input id="gallery-date" type="date" disabled />
      </div>
    </>
  );
}
