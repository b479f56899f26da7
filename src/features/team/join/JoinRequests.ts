import { listOf } from '@/core/backend/envelope';
import { Watched } from '@/core/lib/Watched';
import { getNetUser } from '@/core/session/netToken';
import { type Fields, firstTruthy } from '@/records/base/fields';

import { Loaded, UnpagedList } from '../backend/lists';
import { address, type Group, groupsPath, type Id, type Team, TEAMS } from '../backend/records';
import { ask, granted, send } from '../backend/request';
import type { JoinRequest, Standing, Target } from './joinRules';

const REQUESTS = '/api/v1/join-requests';

export type JoinTab = 'apply' | 'mine' | 'review';

/** The groups of the user's team. */
class OwnGroups extends Loaded<{ items: Group[] }> {
  private teamId?: Id;

  constructor() {
    super({ items: [] }, false);
  }

  of(teamId?: Id): Promise<void> {
    if (teamId !== this.teamId) this.change({ items: [], isKnown: false });
    this.teamId = teamId;
    return this.load();
  }

  readonly load = (): Promise<void> =>
    this.loading(async (show, read) => {
      const path = this.teamId && groupsPath(this.teamId);
      show({ items: path ? listOf(granted(await read(path, () => ask(path)))) : [] });
    });
}

const standingOf = (user: Fields) =>
  ({
    teamId: firstTruthy(user, 'team_id', 'teamId'),
    groupId: firstTruthy(user, 'group_id', 'groupId'),
    teamName: firstTruthy(user, 'team_name', 'teamName'),
    groupName: firstTruthy(user, 'group_name', 'groupName'),
    role: user.role ?? '',
  }) as Standing;

interface JoinState {
  tab: JoinTab;
  standing: Standing;
  /**
   * Whether the backend has told the user's team and group. From then on the stored user, which may be older,
   * is ignored.
   */
  isMembershipConfirmed: boolean;
  isReviewing: boolean;
}

/**
 * State of the join request screen: applying for a team or group, the user's own requests, and the review of
 * others.
 */
export class JoinRequests extends Watched<JoinState> {
  readonly teams = new UnpagedList<Team>(TEAMS);
  readonly groups = new OwnGroups();
  readonly mine = new UnpagedList<JoinRequest>(`${REQUESTS}/my`);
  readonly pending = new UnpagedList<JoinRequest>(`${REQUESTS}/pending`);

  constructor() {
    super({ tab: 'apply', standing: { role: '' }, isMembershipConfirmed: false, isReviewing: false });
  }

  private showStanding(user: Fields): void {
    const [before, standing] = [this.current().standing, standingOf(user)];
    this.change({ standing });
    if (standing.teamId !== before.teamId) void this.loadGroups();
  }

  private async loadStanding(): Promise<void> {
    const stored = await getNetUser();
    if (stored && !this.current().isMembershipConfirmed) this.showStanding({ ...stored });
    const answer = await ask<Fields | null>('/api/v1/auth/me').catch(() => null);
    const user: Fields = answer?.data ?? { ...answer };
    if (!user.id && !('team_id' in user)) return;
    this.change({ isMembershipConfirmed: true });
    this.showStanding(user);
  }

  readonly loadGroups = (): Promise<void> => this.groups.of(this.current().standing.teamId);

  readonly load = (): Promise<unknown> =>
    Promise.all([this.loadStanding(), this.teams.load(), this.mine.load()]);

  readonly refresh = async (): Promise<void> => {
    await this.load();
    await this.loadGroups();
  };

  readonly open = (tab: JoinTab): void => {
    this.change({ tab });
    void { apply: this.load, mine: this.mine.load, review: this.pending.load }[tab]();
  };

  async apply({ kind, id }: Target, note: string): Promise<boolean> {
    const place = kind === 'team' ? { teamId: id } : { teamId: this.current().standing.teamId, groupId: id };
    const isSent = await send({
      method: 'POST',
      path: REQUESTS,
      body: { targetKind: kind, ...place, note: note.trim() },
      done: '申请已提交',
      next: '请等待管理员审核',
      failure: '提交失败',
    });
    if (isSent) {
      this.open('mine');
      void this.loadStanding();
    }
    return isSent;
  }

  /**
   * Approves or rejects a request, one at a time until the list shows the result. `onDecided` is called before
   * that. The list is also reloaded after a failure, as a colleague may have decided first.
   */
  async review({ id }: JoinRequest, approve: boolean, reason = '', onDecided?: () => void): Promise<void> {
    if (this.current().isReviewing) return;
    this.change({ isReviewing: true });
    const isDecided = await send({
      method: 'POST',
      path: REQUESTS + address`/${id}/review`,
      body: { approve, rejectReason: reason.trim() },
      done: approve ? '已通过，用户已加入' : '已拒绝',
      failure: '操作失败',
    });
    if (isDecided) onDecided?.();
    await this.pending.load();
    this.change({ isReviewing: false });
  }
}
