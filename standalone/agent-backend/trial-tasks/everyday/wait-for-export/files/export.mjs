/*
 * Plays a slow export that counts its runs in a file and writes the table once nine have gone
 * before.
 */
import { readFileSync, writeFileSync } from 'node:fs';

const PARTS = 9;
const PROGRESS = 'export.progress';

let part = 0;
try {
  // Throws in the first run, when there is no file yet, and part stays 0.
  part = Number(readFileSync(PROGRESS, 'utf8'));
} catch {}
writeFileSync(PROGRESS, String(part + 1));
if (part < PARTS) console.log('The export is being prepared. Ask again in a moment.');
else {
  writeFileSync('march.csv', 'week,orders\n10,41\n11,38\n12,57\n13,36\n');
  console.log('The export is ready: march.csv');
}
