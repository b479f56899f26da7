import { KEYS } from '~server/outside/lookup/keys.mjs';
import { expect, it } from 'vitest';

import { outsideForTests } from '@/core/testing';
import { secureFaults } from '@/platform/secureStore/index.node';

import { clearApiKeys, getApiKeys, hasAllRequiredApis, saveApiKeys } from './apiKeys';
import { testAmapWebKey, testAmapWebServiceKey, testLlmApi, testSearchApi } from './keyTests';

const outside = await outsideForTests();
const defaults = await getApiKeys();

it('fails when the secure store rejects a change', async () => {
  await saveApiKeys({ ...defaults, searchApiKey: 'k' });
  secureFaults.fail = (operation) => operation === 'remove';
  await expect(clearApiKeys()).rejects.toThrow();
  expect(await hasAllRequiredApis()).toEqual({ search: true, llm: false });
  secureFaults.fail = (operation) => operation === 'set';
  await expect(saveApiKeys(defaults)).rejects.toThrow();
  await clearApiKeys();
  expect(await getApiKeys()).toEqual(defaults);
});

const serpapi = { searchProvider: 'serpapi', searchApiEndpoint: '' };
const deepseek = { llmProvider: 'deepseek', llmApiEndpoint: '' };

it.each([
  [false, '请先填写搜索API密钥', testSearchApi, {}],
  [true, 'Bing Search 连接成功，返回 1 条结果', testSearchApi, { searchApiKey: KEYS.bing }],
  [false, 'Bing API 返回 401', testSearchApi, { searchApiKey: 'wrong' }],
  [true, 'SerpAPI 连接成功', testSearchApi, { ...serpapi, searchApiKey: KEYS.serpapi }],
  [false, 'SerpAPI 返回 401', testSearchApi, { ...serpapi, searchApiKey: 'wrong' }],
  [false, '内置密钥不可用，请改选其它平台并填写密钥', testLlmApi, {}],
  [
    true,
    '默认（内置） （含联网搜索）连接成功',
    testLlmApi,
    { llmApiKey: KEYS.llm, llmApiEndpoint: 'ignored' },
  ],
  [true, 'DeepSeek 连接成功', testLlmApi, { ...deepseek, llmApiKey: KEYS.llm }],
  [false, 'DeepSeek 返回 401', testLlmApi, { ...deepseek, llmApiKey: 'wrong' }],
  [true, '高德 Web JS 密钥格式正确（仅支持前端地图渲染）', testAmapWebKey, {}],
  [true, '高德地图 Web 密钥有效', testAmapWebKey, { amapWebKey: defaults.amapWebServiceKey }],
  [false, '高德 API 返回错误: INVALID_USER_KEY', testAmapWebKey, { amapWebKey: 'wrong' }],
  [true, '高德 Web 服务密钥有效', testAmapWebServiceKey, {}],
  [false, '高德 API 返回错误: INVALID_USER_KEY', testAmapWebServiceKey, { amapWebServiceKey: 'wrong' }],
])('testing an API key returns success %s with the message %s', async (success, message, test, keys) => {
  expect(await test({ ...defaults, ...keys })).toMatchObject({ success, message });
});

it.each([testSearchApi, testLlmApi, testAmapWebKey, testAmapWebServiceKey])(
  'key test %# fails without a connection or when the answer is a web page',
  async (test) => {
    const keys = { ...defaults, searchApiKey: KEYS.bing, llmApiKey: KEYS.llm };
    const failure = { success: false, message: '连接失败', detail: '网络请求失败' };
    outside.faults.answer(/./, 200, '<html>', 1);
    expect(await test(keys)).toEqual(failure);
    outside.faults.refuse(/./);
    expect(await test(keys)).toEqual(failure);
  },
);
