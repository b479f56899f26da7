import { newestLoad } from '@/core/lib/async';
import { toggled } from '@/core/lib/selection';
import { Watched } from '@/core/lib/Watched';
import { getAppModeOr } from '@/core/session/connectionMode';
import { NET_LIST_CACHE_TTL_MS, netListCacheEpoch } from '@/records/base/answers/networkListCache';
import type { CreatorFilter } from '@/records/people/filter';
import { PagePeople } from '@/records/people/PagePeople';
import { showToast } from '@/ui/feedback/toast';

import { getLocalUnreadCount } from '../../messages/messageSync';
import { type AgendaFilter, type Appointment, filterAgenda, readAgenda } from './agenda';

interface State {
  filter: AgendaFilter;
  /** Null until a load has succeeded. */
  rows: Appointment[] | null;
  /** False when the backend didn't answer and cached rows are shown. */
  isWhole: boolean;
  isLoading: boolean;
  unread: number;
  /** Reminder ids in the order they were selected, whether shown or not; null outside of selection mode. */
  selection: ReadonlySet<string> | null;
}

/** Delay before everything is read again for a new filter. Meanwhile the loaded rows are filtered. */
const RELOAD_AFTER_MS = 400;

/** The reminders that the screen shows, and which of them are selected. */
export class ReminderList extends Watched<State> {
  readonly people = new PagePeople('reminders');
  private readonly loads = newestLoad();
  private agenda: Appointment[] | null = null;
  /** Version of the lists that the agenda was made from; null before the first load. */
  private epoch: number | null = null;
  private loadedAt = 0;
  private reload?: ReturnType<typeof setTimeout>;

  constructor() {
    const filter: AgendaFilter = { period: 'all', status: 'all' };
    super({ filter, rows: null, isWhole: true, isLoading: true, unread: 0, selection: null });
  }

  /**
   * Applies the people filter, and reloads if records have changed: completing or deleting the old row of a
   * follow-up that was rescheduled elsewhere would silence the new one. The first focus starts the first load.
   */
  async loadUserAndFilter(): Promise<void> {
    const showRows = () => this.change({ rows: this.rows() });
    const reading = this.people.load().then(showRows);
    void reading.then(this.people.refresh).then((isChanged) => isChanged && showRows());
    if (this.epoch !== netListCacheEpoch()) await this.fetchReminders();
    else await this.pickUpColleaguesChanges();
    await reading;
  }

  /** Reloads an old list in the network edition: a colleague may have moved an appointment since. */
  readonly pickUpColleaguesChanges = async (): Promise<void> => {
    const isOld = Date.now() - this.loadedAt > NET_LIST_CACHE_TTL_MS;
    if (isOld && (await getAppModeOr('network')) === 'network') await this.fetchReminders();
  };

  readonly fetchReminders = async (): Promise<void> => {
    clearTimeout(this.reload);
    const isNewest = this.loads.start();
    this.epoch = netListCacheEpoch();
    this.loadedAt = Date.now();
    this.change({ isLoading: true });
    try {
      const [{ appointments, isWhole }] = await Promise.all([readAgenda(), this.people.loaded()]);
      if (!isNewest()) return;
      this.agenda = appointments;
      this.change({ rows: this.rows(), isWhole, isLoading: false });
      void getLocalUnreadCount().then((unread) => isNewest() && this.change({ unread }));
    } catch (error) {
      console.error('Fetch reminders error:', error);
      if (!isNewest()) return;
      this.change({ isLoading: false });
      if (this.agenda) showToast({ kind: 'error', title: '加载失败' });
    }
  };

  readonly applyFilter = (changes: Partial<AgendaFilter>): void => {
    const before = this.current().filter;
    const filter = { ...before, ...changes };
    if (JSON.stringify(filter) === JSON.stringify(before)) return;
    this.change({ filter, rows: this.rows(filter) });
    clearTimeout(this.reload);
    if (this.epoch !== null) this.reload = setTimeout(() => void this.fetchReminders(), RELOAD_AFTER_MS);
  };

  readonly choosePeople = (choice: CreatorFilter): void => {
    this.people.updateFilter(choice);
    this.change({ rows: this.rows() });
  };

  private rows(filter = this.current().filter): Appointment[] | null {
    const { shown } = this.people.current();
    return this.agenda && shown && filterAgenda(this.agenda, filter, shown);
  }

  readonly leave = (): void => {
    clearTimeout(this.reload);
    this.loads.stop();
  };

  /** Finds an appointment by its reminder's id, even if the current filter hides it. */
  appointmentOf(id: string): Appointment | undefined {
    return this.agenda?.find(({ reminder }) => reminder.id === id);
  }

  /** Selects these reminders; null ends selection mode. */
  select(ids: Iterable<string> | null): void {
    this.change({ selection: ids && new Set(ids) });
  }

  /** Deselects a reminder that is gone. It has no card to deselect it with, and would make every batch fail. */
  unselect(id: string): void {
    if (this.current().selection?.has(id)) this.toggleSelection(id);
  }

  toggleSelection(id: string): void {
    this.change({ selection: toggled(this.current().selection, id) });
  }
}
