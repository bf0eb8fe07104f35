/*
 * Checks how skills and tool results are cut to a quarter of a context window, counted at three
 * characters per token. The first test works on data in memory. The second runs a real command in
 * a temporary folder and reads back the files that hold the whole texts.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Programs } from '../../running-programs.ts';
import { plainRequest } from '../../trial-tasks/plain-request.ts';
import { commandTools } from '../tools/commands/command-tool.ts';
import { LongTexts } from '../tools/long-results.ts';
import type { Tool, ToolUse } from '../tools/tool.ts';
import { fitResults, fitSkills } from './context-window.ts';

test('a model with a small context window still knows the names of all skills', () => {
  const skills = Array.from({ length: 300 }, (_, number) => ({
    name: `Tea ${number}`,
    skillDirName: `tea-${number}`,
    description: 'Makes tea. '.repeat(50),
    path: '',
    isExample: false,
  }));
  // A quarter of 16,000 tokens at three characters each makes 12,000 characters. The names take
  // 3,980 of them, so each description of 550 characters keeps floor(8,020 / 300) = 26 and gets an
  // ellipsis.
  const fitted = fitSkills(skills, 16_000);
  expect(fitted.map(({ name }) => name)).toEqual(skills.map(({ name }) => name));
  expect(fitted[0]?.description).toMatch(/^Makes tea.*…$/);
  expect(JSON.stringify(fitted.map(({ description }) => description)).length).toBeLessThan(12_000);
  // Null makes the share infinite, so the very same array comes back. Nine skills need only 9 ×
  // 560 = 5,040 characters and stay whole too.
  expect(fitSkills(skills, null)).toBe(skills);
  expect(fitSkills(skills.slice(0, 9), 16_000)).toEqual(skills.slice(0, 9));
});

test('a model with a small context window gets how a command ended, and where the whole of a long result is', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-room-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const longTexts = new LongTexts(folder, []);
  const log = 'All is well\n'.repeat(20_000);
  const read_log = {
    use: (_: unknown, { longest }: ToolUse) => longTexts.beginningOf(log, longest),
  } as Tool;
  const programs = new Programs(folder).of(plainRequest({}));
  const commands = commandTools({ folder, variables: {}, programs, longTexts });
  // The limit becomes 32,000 × 0.25 × 3 = 24,000 characters, which both the command's output and
  // the log of 240,000 exceed.
  const tools = fitResults({ ...commands, read_log }, 32_000, longTexts);
  // `longest` isn't set here, because the wrapper from fitResults adds it to each use.
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };

  const command = `node -e "console.log('ok '.repeat(20000)); process.exitCode = 3"`;
  const { text, hasFailed } = Object(await tools.run_command?.use({ command }, how));
  expect(hasFailed).toBe(true);
  expect(text).toMatch(/^ok [\s\S]*Exit code: 3$/);
  const [, output = ''] = /All of the output is in (.*)/.exec(text) ?? [];
  expect(await readFile(output, 'utf8')).toBe(`${'ok '.repeat(20_000)}\n`);

  const beginning = String(await tools.read_log?.use({}, how));
  const [, path = ''] = /path (.*), offset/.exec(beginning) ?? [];
  expect(await readFile(path, 'utf8')).toBe(log);
  for (const result of [text, beginning]) expect(result.length).toBeLessThanOrEqual(24_000);
});
