import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { readSpreadsheet, SpreadsheetRefusal, XLSX_TYPE } from '@/core/exchange/spreadsheet';
import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getAppModeOr } from '@/core/session/connectionMode';
import { pickDocuments } from '@/platform/documentPicker';
import { readPicked } from '@/platform/documentPicker/pickedCopy';
import { trimmedText } from '@/records/base/fields';
import { patientRequestOptions } from '@/records/base/requests';
import { showAlert, showConfirm } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { openAmapRoute } from '../mapLinks';
import { tellReadFailure } from '../readFailure';
import {
  entriesInTable,
  entriesInText,
  isLocated,
  isResolved,
  type NewEntry,
  routeOrder,
  type RouteSegment,
  type TempRouteEntry,
} from './entries';

interface Drive {
  /** In the order of the route. */
  entries: readonly TempRouteEntry[];
  /** Whether the entries have been loaded; if not, the list may not really be empty. */
  isListed: boolean;
  segments: readonly RouteSegment[];
  /** Who sees the list. */
  scope: string;
  /** Null until loaded; empty if the backend has no key. */
  webKey: string | null;
  securityCode: string;
  isLoading: boolean;
  isBusy: boolean;
  isOffline: boolean;
  /** What is typed in the entry sheet; it stays when that is closed. */
  text: string;
  sheet: 'entry' | 'list' | null;
}

export const NO_ENTRIES = '还没有名单，先「录入名单」或「导入表格」';

const API = '/api/v1/temp-route';
const TABLE_TYPES = [XLSX_TYPE, 'application/vnd.ms-excel', '*/*'];

type Answer<Data> = { data: Partial<Data>; failure?: undefined } | { data?: undefined; failure: string };

/** Sends a request. Changes get more time, since the backend may have to ask the map platform first. */
async function ask<Data>(path: string, method = 'GET', body?: unknown): Promise<Answer<Data>> {
  try {
    const request = method === 'GET' ? undefined : patientRequestOptions(method, body);
    const { code, msg, data } = await readEnvelope<Data>(await apiFetch(path, request));
    return code === 200 ? { data: data ?? {} } : { failure: msg || '请稍后重试' };
  } catch {
    return { failure: '网络异常' };
  }
}

/** Identifies the stops and their order. Measured distances are valid only while this stays the same. */
const routeKey = (entries: readonly TempRouteEntry[]) =>
  entries
    .filter(isLocated)
    .map(({ id, latitude, longitude }) => [id, latitude, longitude])
    .join('|');

/** State of a route to companies that needn't be customers. The backend stores and geocodes the list. */
export class AdHocRoute extends Watched<Drive> {
  private readonly loads = newestLoad();

  constructor() {
    super({
      entries: [],
      isListed: false,
      segments: [],
      scope: 'own_group',
      webKey: null,
      securityCode: '',
      isLoading: true,
      isBusy: false,
      isOffline: false,
      text: '',
      sheet: null,
    });
  }

  open(sheet: Drive['sheet']): void {
    this.change({ sheet });
  }

  type(text: string): void {
    this.change({ text });
  }

  async load(): Promise<void> {
    const isNewest = this.loads.start();
    this.change({ isLoading: true });
    if ((await getAppModeOr('network')) !== 'network')
      return this.change({ isOffline: true, isLoading: false });
    const [list, config] = await Promise.all([
      ask<{ rows: TempRouteEntry[]; scope: string }>(`${API}/list`),
      ask<{ amapWebKey: string; amapSecurityCode: string }>('/api/v1/map/config'),
    ]);
    if (!isNewest()) return;
    if (list.data) this.show(list.data.rows, list.data.scope || 'own_group');
    else tellReadFailure(list.failure);
    if (config.data) {
      const { amapWebKey, amapSecurityCode } = config.data;
      this.change({ webKey: trimmedText(amapWebKey), securityCode: trimmedText(amapSecurityCode) });
    }
    this.change({ isLoading: false });
  }

  private show(rows: TempRouteEntry[] | undefined, scope: string): void {
    const before = this.current();
    const entries = routeOrder(Array.isArray(rows) ? rows : []);
    // Measured distances are valid only for the same stops in the same order.
    this.change({
      entries,
      isListed: true,
      scope,
      segments: routeKey(entries) === routeKey(before.entries) ? before.segments : [],
    });
  }

  private async whileBusy(work: () => Promise<void>): Promise<void> {
    this.change({ isBusy: true });
    await work().finally(() => this.change({ isBusy: false }));
  }

  /** Loads the entries if necessary, and tells the user if there are none. */
  private async hasEntries(): Promise<boolean> {
    if (!this.current().isListed) await this.load();
    const { isListed, entries } = this.current();
    if (isListed && entries.length === 0) showAlert('提示', NO_ENTRIES);
    return entries.length > 0;
  }

  /** Finds the positions of the remaining entries. With `isQuiet`, only failures are reported. */
  async resolve(isQuiet = false): Promise<void> {
    if (!isQuiet && !(await this.hasEntries())) return;
    const ids = this.current().entries.flatMap((entry) => (isResolved(entry) ? [] : [entry.id]));
    if (ids.length === 0) {
      if (!isQuiet) showToast({ kind: 'info', title: '所有客户都已定位' });
      return;
    }
    await this.whileBusy(async () => {
      const { data, failure } = await ask<{ ok: number; failed: number }>(`${API}/resolve`, 'POST', { ids });
      if (!data) return showAlert('解析失败', failure);
      await this.load();
      const { ok = 0, failed = 0 } = data;
      if (failed) {
        const title = `${ok} 条已定位，${failed} 条未找到`;
        showToast({ kind: 'error', title, text: '点「名单列表」查看未定位原因' });
      } else if (!isQuiet) showToast({ kind: 'success', title: '解析完成', text: `已定位 ${ok} 条` });
    });
  }

  async save(): Promise<void> {
    const rows = entriesInText(this.current().text);
    if (rows.length === 0) return showAlert('提示', '请按「公司名,地址」每行一条填写（地址可不填）');
    await this.whileBusy(() => this.add(rows, '保存', () => this.change({ text: '', sheet: null })));
  }

  async importTable(): Promise<void> {
    let rows: NewEntry[];
    try {
      const [file] = await pickDocuments({ types: TABLE_TYPES });
      if (!file) return;
      const [sheet] = await readSpreadsheet(await readPicked(file));
      rows = entriesInTable(sheet.rows.map((row) => row.map(({ text }) => text)));
    } catch (error) {
      return showAlert('导入失败', error instanceof SpreadsheetRefusal ? error.message : '文件无法读取');
    }
    if (rows.length === 0) showAlert('提示', '表格里没有读到公司名');
    else await this.add(rows, '导入');
  }

  private async add(rows: NewEntry[], action: '保存' | '导入', onKept?: () => void): Promise<void> {
    const { data, failure } = await ask<{ inserted: number; skipped: number }>(`${API}/batch`, 'POST', {
      rows,
    });
    if (!data) return showAlert(`${action}失败`, failure);
    const { inserted = 0, skipped = 0 } = data;
    showToast({
      kind: 'success',
      title: `${action}完成`,
      text: `新增 ${inserted} 条，跳过重复 ${skipped} 条`,
    });
    onKept?.();
    await this.load();
    await this.resolve(true);
  }

  async measure(): Promise<void> {
    if (!(await this.hasEntries())) return;
    const located = this.current().entries.filter(isLocated);
    if (located.length < 2) return showAlert('提示', '至少需要两个已解析位置的客户');
    const points = located.map(({ latitude, longitude, companyName }) => ({
      latitude,
      longitude,
      name: companyName,
    }));
    await this.whileBusy(async () => {
      const { data, failure } = await ask<{ segments: RouteSegment[] }>(`${API}/distance`, 'POST', {
        points,
      });
      if (!data) showAlert('距离计算失败', failure);
      else if (routeKey(located) === routeKey(this.current().entries))
        this.change({ segments: data.segments ?? [] });
    });
  }

  async navigate(): Promise<void> {
    if (!(await this.hasEntries())) return;
    const located = this.current().entries.filter(isLocated);
    if (located.length === 0) return showAlert('提示', '没有可导航的坐标，先解析位置');
    await openAmapRoute(
      located.map(({ latitude, longitude, companyName }, index) => ({
        lat: latitude,
        lng: longitude,
        name: `${index + 1}. ${companyName}`,
      })),
    );
  }

  askToDelete({ id, companyName }: TempRouteEntry): void {
    showConfirm('删除确认', `确定删除「${companyName}」吗？`, () => void this.delete(id), {
      confirmText: '删除',
      danger: true,
    });
  }

  private async delete(id: string): Promise<void> {
    const { data, failure } = await ask(`${API}/${encodeURIComponent(id)}`, 'DELETE');
    if (!data) return showAlert('删除失败', failure);
    showToast({ kind: 'success', title: '已删除' });
    await this.load();
  }
}
