import { expect, test } from 'vitest';
import { previewFileAt } from './preview-tabs.ts';

test('a file to preview has the name and the type of its path', () => {
  expect(previewFileAt('C:\\a\\Report.MD')).toEqual({
    name: 'Report.MD',
    path: 'C:\\a\\Report.MD',
    type: 'md',
  });
  expect(previewFileAt('/a/.env', 'Secrets')).toEqual({ name: 'Secrets', path: '/a/.env' });
});
