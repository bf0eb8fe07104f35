/*
 * Checks the two directions between the home page's address and its view: readHomeView turns query
 * parameters into one view, and collectionPath builds a new address from an existing query.
 */
import { expect, test } from 'vitest';
import { collectionPath, readHomeView } from './home-view.ts';

/**
 * What is expected when no Space is named, whatever else the query contains: the `tab` and
 * `skillId` of a settings section don't count under 'spaces'.
 */
const HUB = { pane: 'home', section: 'spaces' };
/**
 * The id contains a space to cover decoding: `a%20b` in the address has to arrive as 'a b'. An
 * unknown tab such as 'files' is expected to become 'projects'.
 */
const detail = (spaceTab: string) => ({
  ...{ pane: 'detail', section: 'spaces' },
  ...{ spaceId: 'a b', spaceTab },
});

test.each<[string, object]>([
  ['', HUB],
  ['section=spaces&tab=cookies&skillId=s', HUB],
  ['section=models', { pane: 'home', section: 'models' }],
  ['section=settings&tab=cookies&spaceId=a', { pane: 'home', section: 'cookies' }],
  ['section=settings', { pane: 'home', section: 'settings' }],
  // Neither names a section: the last one is shown.
  ['section=other&tab=x', { pane: 'home', section: 'memory' }],
  ['spaceId=a%20b', detail('projects')],
  ['section=spaces&spaceId=a%20b&spaceTab=files', detail('projects')],
  ['section=spaces&spaceId=a%20b&spaceTab=tasks', detail('tasks')],
  ['section=settings&tab=models&skillId=s', { pane: 'home', section: 'models' }],
  [
    'section=settings&tab=skills&skillId=s',
    { pane: 'skill-detail', section: 'skills', skillId: 's' },
  ],
  ['section=connectors&connectorTarget=c', { pane: 'home', section: 'connectors' }],
  [
    'section=connectors&connectorView=add&connectorTarget=c',
    { pane: 'connector-detail', section: 'connectors', connectorId: 'c' },
  ],
  [
    'section=connectors&connectorView=add',
    { pane: 'connector-detail', section: 'connectors', connectorId: null },
  ],
])('the address "%s" shows one view', (query, view) => {
  // 'memory' is the remembered section, so it turns up only where neither `tab` nor `section`
  // names a known one.
  expect(readHomeView(new URLSearchParams(query), 'memory')).toEqual(view);
});

test('the address of another connector keeps all other parameters', () => {
  const query = new URLSearchParams(
    'section=connectors&connectorView=add&connectorAdd=browse&connectorTarget=a&skillAction=upload',
  );
  // The order is part of the expectation: `section` is overwritten in place, `skillAction` stays
  // where it was, and `tab` and `connectorId` are appended. The three old connector parameters are
  // gone.
  expect(collectionPath(query, 'connectors', { connectorId: 'b' })).toBe(
    '/home?section=settings&skillAction=upload&tab=connectors&connectorId=b',
  );
});
