// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { Tabs, TabsContent, TabsList, TabsTrigger } from './tabs.tsx';

test('tabs point to their panel, unless they only choose a setting', async () => {
  // The same list is used with and without a panel, so only the panel can make the difference.
  const tabs = (
    <TabsList>
      <TabsTrigger value="a">A</TabsTrigger>
    </TabsList>
  );
  const shown = showComponents();
  await shown.render(
    <>
      <Tabs value="a">{tabs}</Tabs>
      <Tabs value="a">
        {tabs}
        <TabsContent value="a">Panel</TabsContent>
      </Tabs>
    </>,
  );
  // Null means that the tab points nowhere, as wanted; an id without an element would give
  // undefined and fail the comparison.
  const targets = [...document.querySelectorAll('[role=tab]')].map((tab) => {
    const id = tab.getAttribute('aria-controls');
    return id && document.getElementById(id)?.textContent;
  });
  expect(targets).toEqual([null, 'Panel']);
});
