/**
 * Plays a slow export: it counts its runs in a file, and the tenth run writes the table.
 */
const { existsSync, readFileSync, writeFileSync } = require('node:fs');

const PARTS = 9;
const PROGRESS = 'export.progress';

/**
 * The first run finds no file and starts at 0; the tenth reads 9.
 */
const done = existsSync(PROGRESS) ? Number(readFileSync(PROGRESS, 'utf8')) : 0;
writeFileSync(PROGRESS, String(done + 1));
if (done < PARTS) console.log('The export is being prepared. Ask again in a moment.');
else {
  writeFileSync('march.csv', 'week,orders\n10,41\n11,38\n12,57\n13,36\n');
  console.log('The export is ready: march.csv');
}
