/*
 * Pins down how typed and stored settings become what a run receives: the model parameters and
 * their split from the platform's keys, then the remote sub-agent's form, its defaults and its
 * readiness check. The cases call the converters directly and share no state.
 */
import { expect, test } from 'vitest';
import {
  ModelConfigJsonError,
  mergeModelConfigDict,
  parseModelConfigJson,
  providerToModelConfig,
} from './model-config.ts';
import {
  buildRemoteSubAgentConfig,
  defaultRemoteSubAgentSettings,
  toRemoteSubAgentProviderBody,
  toRemoteSubAgentSettings,
} from './remote-sub-agent.ts';

test.each([
  ['{', 'invalid_json'],
  ['[1]', 'not_object'],
  ['null', 'not_object'],
])('parameters written as %s are refused', (text, code) => {
  // The matcher compares `code` only, so the next line checks the class as well.
  expect(() => parseModelConfigJson(text)).toThrow(expect.objectContaining({ code }));
  expect(() => parseModelConfigJson(text)).toThrow(ModelConfigJsonError);
});

test('no parameters take the old ones away and leave the rest', () => {
  const saved = { model_config_dict: { temperature: 1 }, region: 'eu' };
  expect(parseModelConfigJson('  ')).toEqual({});
  expect(mergeModelConfigDict(saved, {})).toEqual({ region: 'eu' });
});

test("a provider's own platform and model win over its record's", () => {
  const encrypted_config = {
    model_config_dict: { top_p: 1 },
    model_platform: 'azure',
    region: 'eu',
  };
  // `azure` from the configuration beats `openai`, while `gpt` is used because the configuration
  // names no model. The platform key also stays in `extra_params`, and the missing API key becomes
  // an empty string.
  expect(
    providerToModelConfig({
      provider_name: 'openai',
      model_type: 'gpt',
      endpoint_url: 'u',
      encrypted_config,
    }),
  ).toEqual({
    model_platform: 'azure',
    model_type: 'gpt',
    api_key: '',
    api_url: 'u',
    model_config_dict: { top_p: 1 },
    extra_params: { model_platform: 'azure', region: 'eu' },
  });
});

test('a remote sub-agent goes with a run only when it can be reached', () => {
  const config = { max_wall_time_seconds: 60, agent_name: 'Scout' };
  const form = toRemoteSubAgentSettings({ id: 1, enabled: true, api_key: ' key ', config });
  expect(buildRemoteSubAgentConfig(form)?.gemini_agents).toEqual({
    api_key: 'key',
    base_url: defaultRemoteSubAgentSettings().baseUrl,
    agent_name: 'Scout',
    max_wall_time_seconds: 60,
    poll_interval_seconds: 5,
  });
  expect(buildRemoteSubAgentConfig({ ...form, agentName: ' ' })).toBeNull();
  // `abc` gives NaN and `0` isn't positive, so both fall back, to 900 and 5.
  const typed = { ...form, maxWallTimeSeconds: 'abc', pollIntervalSeconds: '0' };
  expect(toRemoteSubAgentProviderBody(typed).config).toEqual({
    max_wall_time_seconds: 900,
    poll_interval_seconds: 5,
  });
});
