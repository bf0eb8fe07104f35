import { expect, test } from 'vitest';
import { overviewOf } from './folder-overview.ts';

test('folders that were not opened are named, too', () => {
  const files = ['photos/1.jpg', 'photos/old/2.jpg', 'music/1.mp3', 'notes.txt'];
  expect(overviewOf(files, ['photos/new/', 'videos/'])).toEqual({
    folders: [
      { path: 'music/', about: '1 file' },
      { path: 'photos/', about: 'at least 2 files' },
      { path: 'videos/', about: 'not opened' },
    ],
    files: ['notes.txt', 'photos/1.jpg', 'music/1.mp3', 'photos/old/2.jpg'],
  });
});
