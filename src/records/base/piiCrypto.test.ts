import { beforeEach, describe, expect, it, vi } from 'vitest';

import { secureEntries, secureFaults } from '@/platform/secureStore/index.node';

const load = () => import('./piiCrypto');
let pii: Awaited<ReturnType<typeof load>>;
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});

/** Simulates a restart: the key, or the failure to load it, is remembered for as long as the process runs. */
async function startApp(): Promise<void> {
  vi.resetModules();
  const faults = await import('@/platform/secureStore/index.node');
  for (const [name, value] of secureEntries) faults.secureEntries.set(name, value);
  faults.secureFaults.fail = secureFaults.fail;
  faults.secureFaults.available = secureFaults.available;
  pii = await load();
}

beforeEach(async () => {
  warn.mockClear();
  await startApp();
});

describe('personal fields', () => {
  it('are decrypted exactly and encrypted differently each time', async () => {
    await pii.preparePiiKey();
    for (const value of ['13800138000', '喀什市 解放北路 1 号\n二楼', '\uFEFF张三 😀']) {
      const sealed = pii.encryptField(value);
      const bytes = new TextEncoder().encode(value).length;
      expect(sealed).toMatch(/^enc:v1:[0-9a-f]{24}:[0-9a-f]+$/);
      expect(sealed).toHaveLength(7 + 24 + 1 + 2 * (bytes + 16));
      expect(pii.decryptField(sealed)).toBe(value);
      expect(pii.encryptField(value)).not.toBe(sealed);
      expect(pii.encryptField(sealed)).toBe(sealed);
    }
  });

  it("are returned as stored when they can't be decrypted", async () => {
    await pii.preparePiiKey();
    expect(pii.decryptField('enc:v1:no further colon')).toBe('enc:v1:no further colon');
    expect(warn).not.toHaveBeenCalled();
    const damaged = pii.encryptField('张三').replace(/.$/, (letter) => (letter === '0' ? '1' : '0'));
    expect(pii.decryptField(damaged)).toBe(damaged);
    expect(pii.decryptField('enc:v1:zz:zz')).toBe('enc:v1:zz:zz');
    expect(warn).toHaveBeenCalledTimes(1);
  });
});

describe('records', () => {
  it('are copied only when there is something to encrypt', async () => {
    await pii.preparePiiKey();
    const plain = { id: '1', shop_sign_name: '老王烤肉', phone: '', notes: 5 };
    expect(pii.encryptRecord(plain)).toBe(plain);
    const record = { id: '2', phone: '13800138000', shop_sign_name: '老王烤肉' };
    const sealed = pii.encryptRecord(record);
    expect(record.phone).toBe('13800138000');
    expect(pii.isEncrypted(sealed.phone)).toBe(true);
    expect(sealed.shop_sign_name).toBe('老王烤肉');
    expect(pii.decryptRecord(sealed)).toEqual(record);
  });

  it('keep the stored text of unchanged fields when they are encrypted again', async () => {
    const memory = pii.fieldMemory();
    const first = await pii.encryptList(
      [
        { id: '1', phone: '138', address: '甲' },
        { id: '2', phone: '139' },
      ],
      memory,
    );
    const plain = await pii.decryptList(first, memory);
    plain[0] = { ...plain[0]!, address: '乙' };
    const second = await pii.encryptList(plain, memory);
    expect(second[0]!.phone).toBe(first[0]!.phone);
    expect(second[0]!.address).not.toBe(first[0]!.address);
    expect(second[1]).toEqual(first[1]);
    expect(await pii.decryptList(second)).toEqual(plain);
  });
});

describe('the encryption key', () => {
  it('is created once and found again after a restart', async () => {
    const [sealed] = await pii.encryptList([{ phone: '13800138000' }]);
    expect(await Promise.all([pii.preparePiiKey(), pii.preparePiiKey()])).toEqual([true, true]);
    const { secureEntries: kept } = await import('@/platform/secureStore/index.node');
    expect(kept.get('pii_key_v1')).toMatch(/^[0-9a-f]{64}$/);
    for (const [name, value] of kept) secureEntries.set(name, value);
    await startApp();
    expect(await pii.decryptList([sealed!])).toEqual([{ phone: '13800138000' }]);
  });

  it.each([
    ["can't be read", () => (secureFaults.fail = (operation) => operation === 'get')],
    ["can't be stored", () => (secureFaults.fail = (operation) => operation === 'set')],
    ['has no secure store', () => (secureFaults.available = false)],
    ['has the wrong length', () => secureEntries.set('pii_key_v1', 'abcd')],
  ])('is not replaced when it %s, and records stay unchanged with one warning', async (_, disturb) => {
    disturb();
    const before = secureEntries.get('pii_key_v1');
    await startApp();
    const list = [{ phone: '13800138000', address: 'enc:v1:00:00' }];
    expect(await pii.encryptList(list)).toEqual(list);
    expect(await pii.decryptList(list)).toEqual(list);
    const warnings = warn.mock.calls
      .map(([text]) => String(text))
      .filter((text) => text.startsWith('[piiCrypto]'));
    expect(warnings).toHaveLength(1);
    expect(warnings[0]).toContain('PII 暂以明文存储（降级）');
    const { secureEntries: kept } = await import('@/platform/secureStore/index.node');
    expect(kept.get('pii_key_v1')).toBe(before);
  });
});
