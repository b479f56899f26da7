import { KEYS } from '~server/outside/lookup/keys.mjs';
import { companies } from '~server/shared/companies';
import { beforeEach, describe, expect, it } from 'vitest';

import { type OfflineSearchConfig, setAppMode, setOfflineSearchConfig } from '@/core/session/connectionMode';
import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { setReachability } from '@/platform/network/index.node';

import { batchFetchCompanyInfo, fetchCompanyCandidates, fetchCompanyInfo } from './companyLookup';
import { suggestCompanyNames } from './suggestions';
import { CHAT, offlineWithModel, replying } from './testing';

const company = await companyForTests();
const outside = await outsideForTests();

const SEARCH = 'POST /api/v1/company-search/search';
const ODD_NAME = '"A&B" #1 100%';
const textile = { companyName: '喀什昆仑纺织有限公司', legalRepresentative: '阿迪力·买买提' };
const withoutSearch = { llmProvider: 'deepseek', llmApiEndpoint: '', llmModel: '' };

describe('in the network edition', () => {
  beforeEach(() => signInOnPhone(company, '13900000005'));

  it('asks the backend', async () => {
    expect(await fetchCompanyInfo('昆仑')).toMatchObject({ ...textile, contactEmail: '', industry: '' });
    const { source, candidates } = await fetchCompanyCandidates('昆仑');
    expect([source, candidates.length]).toEqual(['demo', 3]);
    expect(outside.requests).toEqual([]);
  });

  it('skips candidates without a real name, but lists them under the search text', async () => {
    const candidates = [null, { contactPhone: 110 }, { name: '暂无结果' }, { name: '甲公司' }];
    company.faults.answer(SEARCH, 200, { source: 'aiqicha', candidates });
    expect(await fetchCompanyInfo('甲')).toMatchObject({
      companyName: '甲公司',
      dataSource: '后端统一查询(aiqicha)',
    });
    expect((await fetchCompanyCandidates('甲')).candidates[0]).toMatchObject({
      companyName: '甲',
      contactPhone: '110',
    });
  });

  it.each([
    [500, { error: '服务繁忙' }, '服务繁忙'],
    [502, '<html>', '查询失败'],
    [200, null, '查询失败'],
  ])('says why the backend gave no candidates: %i %j', async (status, body, message) => {
    company.faults.answer(SEARCH, status, body);
    await expect(fetchCompanyCandidates('昆仑')).rejects.toThrow(new Error(message));
  });

  it('falls back to the language model when the backend is down', async () => {
    company.faults.refuse(SEARCH);
    await expect(fetchCompanyInfo('昆仑')).rejects.toThrow('企业查询失败：网络请求失败');
    await offlineWithModel();
    await setAppMode('network');
    expect(await fetchCompanyInfo('昆仑')).toMatchObject({ ...textile, dataSource: '联网搜索（自填密钥）' });
  });

  it.each([
    [200, { candidates: [{ name: '暂无结果' }] }, '未查询到该企业，请核对名称，或用营业执照上的全称再试'],
    [500, { error: '服务繁忙' }, '企业查询失败：服务繁忙'],
    [502, '<html>', '企业查询失败：请稍后重试'],
  ])(
    "reports the backend's answer when no language model is set up: %i %j",
    async (status, body, message) => {
      company.faults.answer(SEARCH, status, body);
      await expect(fetchCompanyInfo('昆仑')).rejects.toThrow(new Error(message));
    },
  );

  it('reports a missing network connection without sending a request', async () => {
    const before = company.requests.length;
    setReachability(false);
    await expect(fetchCompanyInfo('昆仑')).rejects.toThrow('当前无网络连接');
    expect(company.requests.length).toBe(before);
  });
});

describe('a language model with web search', () => {
  beforeEach(() => offlineWithModel());

  it.each(companies.slice(0, 3))(
    'is understood as bare JSON, in a code block or within text: $name',
    async ({ name, contactPhone }) => {
      expect(await fetchCompanyInfo(name)).toMatchObject({ companyName: name, contactPhone });
    },
  );

  it('yields text fields even when its answer contains other types', async () => {
    const odd = {
      法人: '张三',
      registeredCapital: 500,
      contactPhone: ['1', '', null, '2'],
      address: { city: '喀什' },
    };
    outside.faults.answer(CHAT, 200, replying(JSON.stringify(odd)));
    expect(await fetchCompanyInfo(ODD_NAME)).toMatchObject({
      companyName: ODD_NAME,
      legalRepresentative: '张三',
      registeredCapital: '500',
      contactPhone: '1,2',
      registeredAddress: '',
    });
  });

  it.each([
    [200, replying('{"companyName":"未找到该企业"}'), '未返回有效数据'],
    [200, replying('{"companyName":"甲'), '查询结果解析失败，请稍后重试'],
    [200, replying('null'), '查询结果解析失败，请稍后重试'],
    [200, replying('[1]'), '查询结果解析失败，请稍后重试'],
    [200, '<html>', '多次查询均未返回结果，请稍后重试'],
    [429, 'x'.repeat(300), `API错误: 429 - "${'x'.repeat(199)}`],
    [0, null, '网络请求失败'],
  ])('has its failure explained in the error message: %i %j', async (status, body, line) => {
    if (status) outside.faults.answer(CHAT, status, body);
    else outside.faults.refuse(CHAT);
    await expect(fetchCompanyInfo('昆仑')).rejects.toThrow(
      `企业查询失败，已尝试全部 1 个查询源。\n\n尝试记录：\n1. 自填密钥：${line}\n\n建议：\n1. 检查网络连接\n2. `,
    );
  });

  it('looks many names up, three at a time, and keeps their order', async () => {
    const release = outside.faults.hold(CHAT);
    const progress: number[] = [];
    const batch = batchFetchCompanyInfo(['昆仑', '无名', '古城', '核桃'], (done) => progress.push(done));
    await eventually(() => expect(outside.requests).toHaveLength(3));
    release();
    expect((await batch).map(({ info, error }) => info?.legalRepresentative ?? error?.slice(0, 6))).toEqual([
      '阿迪力·买买提',
      '企业查询失败',
      '马燕',
      '韩志远',
    ]);
    expect(progress).toEqual([1, 2, 3, 4]);
  });

  it('suggests names with the fast model, from two characters on', async () => {
    expect(await suggestCompanyNames(' 昆 ')).toEqual([]);
    expect(await suggestCompanyNames(' 昆仑 ')).toHaveLength(3);
    expect(outside.requests.map(({ body }) => body)).toMatchObject([
      { model: 'qwen-turbo', max_tokens: 300 },
    ]);
    outside.faults.answer(CHAT, 200, replying('如下：[" 甲公司 ", 42, "乙", null]。'));
    expect(await suggestCompanyNames('昆仑')).toEqual(['甲公司']);
  });

  it('suggests nothing once the caller has cancelled', async () => {
    outside.faults.hold(CHAT);
    const line = new AbortController();
    const names = suggestCompanyNames('昆仑', line.signal);
    await eventually(() => expect(outside.requests).toHaveLength(1));
    line.abort();
    expect(await names).toEqual([]);
  });
});

describe('a language model without web search', () => {
  it.each([
    ['bing', KEYS.bing, '搜索API错误: 401'],
    ['serpapi', KEYS.serpapi, 'SerpAPI错误: 401'],
  ])('extracts company details from %s search results', async (searchProvider, searchApiKey, refusal) => {
    await offlineWithModel({ ...withoutSearch, searchProvider, searchApiKey, searchApiEndpoint: '' });
    expect(await fetchCompanyInfo('昆仑')).toMatchObject({ ...textile, dataSource: '网络搜索，仅供参考' });
    expect(outside.requests[1]?.body).not.toHaveProperty('enable_search');
    await expect(fetchCompanyInfo(ODD_NAME)).rejects.toThrow('1. DeepSeek：未找到相关企业信息');
    expect(outside.requests[2]?.query.q).toBe(`${ODD_NAME} 工商信息 法人 电话 地址`);
    await offlineWithModel({ searchApiKey: 'wrong' });
    await expect(fetchCompanyInfo('昆仑')).rejects.toThrow(refusal);
  });

  it.each([
    ['没有', 'LLM返回格式错误'],
    ['{"a":1} 或 {"b":2}', '解析企业信息失败'],
  ])('fails when its answer is unusable: %s', async (reply, line) => {
    await offlineWithModel({ ...withoutSearch, searchApiKey: KEYS.bing });
    outside.faults.answer(CHAT, 200, replying(reply));
    await expect(fetchCompanyInfo('昆仑')).rejects.toThrow(line);
  });

  it('needs a search key, and a search key needs a model', async () => {
    await offlineWithModel(withoutSearch);
    await expect(fetchCompanyInfo('昆仑')).rejects.toThrow('该平台不支持联网搜索，且未配置搜索API密钥');
    expect(await suggestCompanyNames('昆仑')).toEqual([]);
    await offlineWithModel({ llmApiKey: '', searchApiKey: KEYS.bing });
    await expect(fetchCompanyInfo('昆仑')).rejects.toThrow('离线版未配置企业查询服务，请联系管理员');
    expect(outside.requests).toEqual([]);
  });
});

describe('company registries in the offline edition', () => {
  async function candidatesOf(config: Partial<OfflineSearchConfig>, query = '昆仑') {
    await setAppMode('offline');
    await setOfflineSearchConfig({
      provider: 'none',
      apiKey: '',
      secretKey: '',
      endpoint: '',
      enabled: true,
      remark: '',
      ...config,
    });
    return (await fetchCompanyCandidates(query)).candidates;
  }
  const aiqicha = { provider: 'aiqicha', apiKey: KEYS.aiqichaId, secretKey: KEYS.aiqichaSecret };
  const qichacha = { provider: 'qichacha', apiKey: KEYS.qichacha };
  const custom = {
    provider: 'custom',
    apiKey: KEYS.custom,
    endpoint: `${outside.url}/custom-registry/search?v=1`,
  };

  it.each([
    [aiqicha, { registeredCapital: '5000万人民币', contactPhone: '' }, 'Client authentication failed'],
    [
      qichacha,
      { contactPhone: '0998-2550112', dataSource: '企查查（离线本机）' },
      '企查查查询失败：HTTP 401',
    ],
    [custom, { businessScope: '棉纱、坯布的生产与销售' }, '自定义接口查询失败：HTTP 401'],
  ])('return candidates: %j', async (config, facts, refusal) => {
    expect(await candidatesOf(config)).toMatchObject([{ ...textile, ...facts }, {}, {}]);
    expect(await candidatesOf(config, ODD_NAME)).toEqual([]);
    expect(outside.requests.at(-1)?.query.keyword).toBe(ODD_NAME);
    await expect(candidatesOf({ ...config, apiKey: 'wrong' })).rejects.toThrow(refusal);
    outside.faults.refuse(/./);
    await expect(candidatesOf(config)).rejects.toThrow(new Error('网络请求失败'));
  });

  it.each([
    [{ ...aiqicha, enabled: false }, '离线版未配置企业查询服务，请联系管理员'],
    [{ provider: 'constructor' }, '离线版未配置有效的工商查询数据源'],
    [{ ...aiqicha, secretKey: '' }, '爱企查未填写 client_id / client_secret'],
    [{ provider: 'qichacha' }, '企查查未填写 key'],
    [{ provider: 'custom', endpoint: ' ' }, '自定义接口未填写接口地址'],
  ])('get no request when the settings are incomplete or disabled: %j', async (config, message) => {
    await expect(candidatesOf(config)).rejects.toThrow(message);
    expect(outside.requests).toEqual([]);
  });

  it.each([
    [[{ company_name: '甲' }, null, { name: {} }], ['甲']],
    [{ data: [{ Name: '乙' }] }, ['乙']],
    [{ data: { total: 0 }, list: [{ name: '丙' }] }, []],
    [null, []],
  ])('a custom one can answer in several formats: %j', async (body, names) => {
    outside.faults.answer(/custom/, 200, body);
    expect((await candidatesOf(custom)).map(({ companyName }) => companyName)).toEqual(names);
  });
});
