/*
 * Shows checkboxes, switches, a table with selectable rows, and a card that holds an accordion.
 * The loose checkboxes and switches that can be clicked start from `defaultChecked` and look after
 * themselves. Only the table has state in this module: its header checkbox and its row checkboxes
 * read and change one list of chosen names.
 */
import { useState } from 'react';
import {
  Accordion,
  AccordionContent,
  AccordionItem,
  AccordionTrigger,
} from '#page/kit/components/accordion.tsx';
import { Badge } from '#page/kit/components/badge.tsx';
import {
  Card,
  CardContent,
  CardDescription,
  CardHeader,
  CardTitle,
} from '#page/kit/components/card.tsx';
import { Checkbox } from '#page/kit/components/checkbox.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import {
  Table,
  TableBody,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from '#page/kit/components/table.tsx';

/**
 * A name is also the row's key and its entry in the list of chosen files, so the names must
 * differ.
 */
const FILES = ['Report.md', 'Figures.csv', 'Sources.md'];

/**
 * The nested loops give 2 variants × 2 sizes × 2 states = 8 switches, with keys such as 'outline
 * sm true'. The disabled ones can use a fixed `checked` without a handler, because they cannot be
 * clicked.
 */
export default function ControlsAndContainers() {
  return (
    <>
      <div className="flex flex-wrap items-center gap-4">
        {([false, true, 'indeterminate'] as const).map((checked) => (
          <Checkbox key={String(checked)} defaultChecked={checked} aria-label="Include" />
        ))}
        <Checkbox disabled aria-label="Include" />
        <Checkbox disabled checked aria-label="Include" />
        {(['default', 'outline'] as const).flatMap((variant) =>
          (['default', 'sm'] as const).flatMap((size) =>
            [false, true].map((checked) => (
              <Switch
                key={`${variant} ${size} ${checked}`}
                variant={variant}
                size={size}
                defaultChecked={checked}
                aria-label={`${variant}, ${size}`}
              />
            )),
          ),
        )}
        <Switch disabled aria-label="Disabled" />
        <Switch disabled checked aria-label="Disabled" />
      </div>
      <div className="grid gap-4 md:grid-cols-2">
        <Files />
        <Card>
          <CardHeader>
            <CardTitle>Weekly report</CardTitle>
            <CardDescription>Written every Monday by three agents.</CardDescription>
          </CardHeader>
          <CardContent>
            <Accordion>
              <AccordionItem value="sources">
                <AccordionTrigger>Sources</AccordionTrigger>
                <AccordionContent>Two papers and a table of last year's figures.</AccordionContent>
              </AccordionItem>
              <AccordionItem value="parameters">
                <AccordionTrigger>Model Parameters (JSON) (Optional)</AccordionTrigger>
                <AccordionContent>None are set.</AccordionContent>
              </AccordionItem>
            </Accordion>
          </CardContent>
        </Card>
      </div>
    </>
  );
}

/**
 * The header checkbox is worked out from the list and not stored. Of three files, three chosen
 * give true, one or two give 'indeterminate', and none gives false, because `0 > 0` ends the
 * expression.
 */
function Files() {
  // Starts with one file of three, so the header opens as indeterminate. Choosing all puts FILES
  // itself into the state, so this array must never be changed in place; the row handlers build a
  // new one each time.
  const [chosen, setChosen] = useState(['Figures.csv']);
  return (
    <Table>
      <TableHeader>
        <TableRow>
          <TableHead className="w-8">
            <Checkbox
              aria-label="All files"
              checked={chosen.length === FILES.length || (chosen.length > 0 && 'indeterminate')}
              onCheckedChange={(isChecked) => setChosen(isChecked ? FILES : [])}
            />
          </TableHead>
          <TableHead>File</TableHead>
          <TableHead>State</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {FILES.map((file) => {
          // A click on a row removes the name if it is in the list and appends it otherwise. The
          // list is thus in click order, which does no harm as only its length and its members are
          // read.
          const isChosen = chosen.includes(file);
          return (
            <TableRow key={file} data-state={isChosen ? 'selected' : undefined}>
              <TableCell>
                <Checkbox
                  aria-label={file}
                  checked={isChosen}
                  onCheckedChange={() =>
                    setChosen(isChosen ? chosen.filter((name) => name !== file) : [...chosen, file])
                  }
                />
              </TableCell>
              <TableCell>{file}</TableCell>
              <TableCell>
                <Badge variant="secondary" tone="success" size="xs">
                  Saved
                </Badge>
              </TableCell>
            </TableRow>
          );
        })}
      </TableBody>
    </Table>
  );
}
