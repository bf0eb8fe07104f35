import { readdir, readFile } from 'node:fs/promises';

const TICKS_PER_SECOND = 100;

/** @param {number | undefined} id */
export async function residentMegabytes(id) {
  return kilobytes(await readFile(`/proc/${id}/status`, 'utf8'), 'VmRSS') / 1024;
}

/**
 * Returns the memory that a process and everything it started use. Shared memory counts once.
 * Program files don't count: others may use the same ones, and the system can drop them any time.
 * @param {number | undefined} id
 */
export async function sharedOutMegabytes(id) {
  return sum(await family(id), async ({ id }) => {
    const memory = await readFile(`/proc/${id}/smaps_rollup`, 'utf8');
    return (kilobytes(memory, 'Pss_Anon') + kilobytes(memory, 'Pss_Shmem')) / 1024;
  });
}

/**
 * Returns the processor time that a process and everything it started have used so far.
 * @param {number | undefined} id
 */
export async function processorSeconds(id) {
  return sum(await family(id), ({ ticks }) => ticks / TICKS_PER_SECOND);
}

/** @param {number | undefined} first */
async function family(first) {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name)).map(Number);
  const all = await Promise.all(ids.map(readProcess));
  const members = all.filter((one) => one?.id === first);
  // The loop also visits the members that it adds.
  for (const member of members) members.push(...all.filter((one) => one?.parent === member?.id));
  return members.filter((one) => one !== null);
}

/** @param {number} id */
async function readProcess(id) {
  const stat = await readFile(`/proc/${id}/stat`, 'utf8').catch(() => '');
  if (!stat) return null;
  // The program's name, in brackets, may contain spaces, so the fields are counted from its end.
  const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
  return { id, parent: Number(fields[1]), ticks: Number(fields[11]) + Number(fields[12]) };
}

/**
 * @template One
 * @param {One[]} all
 * @param {(one: One) => number | Promise<number>} measureOne
 */
async function sum(all, measureOne) {
  const values = await Promise.all(all.map(measureOne));
  return values.reduce((total, value) => total + value, 0);
}

/**
 * @param {string} text
 * @param {string} name
 */
function kilobytes(text, name) {
  return Number(new RegExp(`^${name}:\\s+(\\d+) kB$`, 'm').exec(text)?.[1]);
}
