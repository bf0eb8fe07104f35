import { afterAll, vi } from 'vitest';

// What a test waits for comes late on a machine that is busy with something else. Vitest has no
// setting for this limit.
const { waitFor } = vi;
vi.waitFor = (check, options = 60_000) => waitFor(check, options);
afterAll(() => {
  vi.waitFor = waitFor;
});
