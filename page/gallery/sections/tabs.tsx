/*
 * Draws the same set of tabs once per appearance, with the ghost look set vertically and the
 * others horizontally. The tab sets are uncontrolled and start on "files", so switching in one
 * leaves the others as they are.
 */
import { FileText, Globe, Terminal } from 'lucide-react';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '#page/kit/components/tabs.tsx';

const APPEARANCES = ['default', 'outline', 'border', 'ghost'] as const;
/**
 * The value ties a trigger to its panel, and "files" must remain among them because it is the
 * default. Icon is capitalised so that JSX treats it as a component after destructuring.
 */
const TABS = [
  { value: 'files', label: 'Files', Icon: FileText },
  { value: 'browser', label: 'Browser', Icon: Globe },
  { value: 'terminal', label: 'Terminal', Icon: Terminal },
];

export default function TabLists() {
  // The disabled trigger is written outside TABS, so it has no panel.
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(320px,1fr))] items-start gap-8">
      {APPEARANCES.map((appearance) => (
        <Tabs
          key={appearance}
          defaultValue="files"
          orientation={appearance === 'ghost' ? 'vertical' : 'horizontal'}
          className="w-fit"
        >
          <TabsList appearance={appearance} aria-label={appearance}>
            {TABS.map(({ value, label, Icon }) => (
              <TabsTrigger key={value} value={value}>
                <Icon className="size-icon-sm" />
                {label}
              </TabsTrigger>
            ))}
            <TabsTrigger value="disabled" disabled>
              Disabled
            </TabsTrigger>
          </TabsList>
          {TABS.map(({ value, label }) => (
            <TabsContent key={value} value={value} className="mt-4">
              <p>{label}</p>
              <p className="text-ds-ink-muted-default">In the look “{appearance}”.</p>
            </TabsContent>
          ))}
        </Tabs>
      ))}
    </div>
  );
}
