import { listOf } from '@/core/backend/envelope';
import { changedFields } from '@/records/base/changes';

import { Loaded } from '../backend/lists';
import { type Id, type Team, TEAMS, userPath } from '../backend/records';
import { ask, granted, isGranted, send } from '../backend/request';

export interface AdminUserDetail {
  id: Id;
  phone: string;
  displayName?: string | null;
  role: string;
  viewScope: string;
  canExport: boolean;
  canDelete: boolean;
  status: string;
  teamId: Id | null;
  teamName?: string | null;
}

/** State of the user edit screen: the account as it was loaded, and the teams that it can be assigned to. */
export class UserEdit extends Loaded<{ detail: AdminUserDetail | null; teams: Team[] }> {
  constructor(private readonly id: string) {
    super({ detail: null, teams: [] }, id !== '');
    if (!id) this.change({ isKnown: true });
  }

  /** Loads the account. Never uses a cached answer, as it tells what the user may do. */
  readonly load = async (): Promise<void> => {
    if (!this.id) return;
    await this.loading(async (show) => {
      const [detail, teams] = await Promise.all([ask<AdminUserDetail>(userPath(this.id)), ask(TEAMS)]);
      if (isGranted(teams)) show({ teams: listOf(teams.data) });
      show({ detail: (detail.code !== 404 && granted(detail)) || null });
    });
  };

  /** Sends only the changed fields: a colleague may have let the user into a team while the form was open. */
  save({ displayName, ...rights }: Partial<AdminUserDetail>): Promise<boolean> {
    const given = { ...rights, displayName: displayName?.trim() };
    const body = changedFields<Partial<AdminUserDetail>>(given, this.current().detail ?? {});
    return send({ method: 'PATCH', path: userPath(this.id), body, done: '已保存', failure: '保存失败' });
  }
}
