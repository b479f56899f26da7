import { apiFetch } from '@/core/backend/apiClient';
import type { ApiEnvelope } from '@/core/backend/envelope';
import { newestLoad } from '@/core/lib/async';
import { reasonOf } from '@/core/lib/errors';
import { getAppMode } from '@/core/session/connectionMode';
import { Watched } from '@/core/lib/Watched';
import { changeAnswers, answerOrLast } from '@/records/base/answers/lastAnswers';
import { query, requestOptions } from '@/records/base/requests';
import { timeOf } from '@/records/base/times';
import { showToast } from '@/ui/feedback/toast';

export interface ForgetReminder {
  id: string | number;
  title: string;
  note?: string | null;
  remind_at: string;
  /** "pending", "triggered", "completed" or "cancelled". */
  status: string;
  customer_name?: string | null;
  triggered_at?: string | null;
}

export interface ForgetDraft {
  title: string;
  note: string;
  date: string;
  time: string;
}

type Stats = Partial<Record<'pending' | 'triggered' | 'completed', number>>;

interface State {
  /** "all" or a status. */
  tab: string;
  /** Null until they could be read, as are the counts. */
  records: ForgetReminder[] | null;
  stats: Stats | null;
  /** Whether the backend didn't answer and cached records are shown. */
  isStale: boolean;
  loading: 'spinner' | 'pull' | null;
}

interface Found {
  records?: ForgetReminder[];
  stats?: Stats;
}

const PATH = '/api/v1/forget-reminders';
const ACTIONS = {
  complete: { method: 'PUT', ending: '/complete', done: '已完成' },
  cancel: { method: 'PUT', ending: '/cancel', done: '已取消' },
  delete: { method: 'DELETE', ending: '', done: '已删除' },
};
export type ForgetAction = keyof typeof ACTIONS;

/** Sends a request to the backend. The offline edition sends nothing and returns an error message. */
async function ask<Data>(
  path: string,
  ...request: Parameters<typeof requestOptions>
): Promise<ApiEnvelope<Data>> {
  if ((await getAppMode()) === 'offline') return { msg: '遗忘提醒需要登录网络版' };
  return (await apiFetch(path, requestOptions(...request))).json<ApiEnvelope<Data>>();
}

/** Makes the next load wait for a new answer, as earlier ones may be older than the change. */
const askAnew = () => changeAnswers(PATH);

/** Returns whether the user has a pending reminder with this text and time. */
async function isPending(wanted: Record<'title' | 'note' | 'remind_at', string>): Promise<boolean> {
  const { data } = await ask<Found>(`${PATH}?${query({ status: 'pending', period: 'all' })}`, 'GET');
  return (data?.records ?? []).some(
    ({ title, note, remind_at }) =>
      title === wanted.title &&
      (note ?? '') === wanted.note &&
      timeOf(remind_at) === timeOf(wanted.remind_at),
  );
}

/**
 * Notes that users write to themselves. The backend stores them and sends each back as a message when it is
 * due; nothing is stored on the phone.
 */
export class ForgetReminders extends Watched<State> {
  private readonly loads = newestLoad();

  constructor() {
    super({ tab: 'all', records: null, stats: null, isStale: false, loading: 'spinner' });
  }

  /** Loads the reminders. Only tells the user about a failure when the spinner was shown. */
  async load(loading: State['loading'] = 'spinner'): Promise<void> {
    const isNewest = this.loads.start();
    if (loading) this.change({ loading });
    const path = `${PATH}?${query({ status: this.current().tab, period: 'all' })}`;
    const { value, isAnswered } = await answerOrLast(path, () => ask<Found>(path, 'GET')).catch(() => ({
      value: { msg: '网络异常，遗忘提醒依赖后端服务' } as ApiEnvelope<Found>,
      isAnswered: false,
    }));
    if (!isNewest()) return;
    const { code, msg, data } = value;
    if (code === 200 && data) {
      const { records = [], stats = {} } = data;
      return this.change({ records, stats, isStale: !isAnswered, loading: null });
    }
    this.change({ records: null, isStale: false, loading: null });
    if (loading === 'spinner') showToast({ kind: 'error', title: '加载失败', text: msg || '请稍后重试' });
  }

  readonly chooseTab = (tab: string): void => {
    if (tab === this.current().tab) return;
    this.change({ tab });
    void this.load();
  };

  /**
   * Creates a reminder, unless the same one is pending: the answer to an earlier attempt may have been lost.
   * Returns the reason when that failed, otherwise null.
   */
  async create({ title, note, date, time }: ForgetDraft): Promise<string | null> {
    const body = { title: title.trim(), note: note.trim(), remind_at: `${date}T${time}:00` };
    try {
      if (!(await isPending(body))) {
        const { code, msg } = await ask(PATH, 'POST', body);
        if (code !== 200) return msg || '请稍后重试';
      }
    } catch (error) {
      return reasonOf(error, '网络异常');
    }
    showToast({ kind: 'success', title: '已创建', text: '到点会自动提醒你' });
    askAnew();
    void this.load();
    return null;
  }

  readonly doAction = async (id: ForgetReminder['id'], action: ForgetAction): Promise<void> => {
    const { method, ending, done } = ACTIONS[action];
    const { code, msg } = await ask(`${PATH}/${encodeURIComponent(id)}${ending}`, method).catch(
      (error: Error): ApiEnvelope => ({ msg: error.message }),
    );
    if (code !== 200) return showToast({ kind: 'error', title: '操作失败', text: msg ?? '' });
    showToast({ kind: 'success', title: done });
    askAnew();
    await this.load(null);
  };
}
