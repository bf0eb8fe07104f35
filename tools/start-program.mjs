import { spawn } from 'node:child_process';

/**
 * Starts a program. On Windows npm is a script, which only a shell can run. That gets one text, because Node
 * wouldn't quote single parameters, and warns of them. None of npm's needs it.
 * @param {string} program
 * @param {string[]} parameters
 * @param {import('node:child_process').SpawnOptions} options
 */
export function startProgram(program, parameters, options) {
  if (program !== 'npm' || process.platform !== 'win32') return spawn(program, parameters, options);
  return spawn([program, ...parameters].join(' '), { ...options, shell: true });
}
