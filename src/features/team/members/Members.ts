import { listOf } from '@/core/backend/envelope';
import { mayEditMembers } from '@/core/session/roles';

import { askAllPages, Loaded } from '../backend/lists';
import { address, type Group, type Id, ME, nameWithPhone, type TeamMember } from '../backend/records';
import { ask, granted, isGranted, sayInputProblem, send, sendIfConfirmed } from '../backend/request';
import type { Candidate, Place } from './places';

/** The members of a team or group, and whether the user may change them. */
export class Members extends Loaded<{ members: TeamMember[]; name: string; mayEdit: boolean }> {
  constructor(readonly place: Place) {
    super({ members: [], name: '', mayEdit: false }, place.membersPath !== null);
  }

  readonly load = async (): Promise<void> => {
    const { id, membersPath, siblingsPath, asksRoleLast } = this.place;
    if (!membersPath) return;
    await this.loading(async (show, read) => {
      const askMayEdit = async () =>
        mayEditMembers((await read(ME, () => ask<{ role?: string } | null>(ME))).data?.role);
      const [members, siblings, known] = await Promise.all([
        read(membersPath, () => ask(membersPath)),
        read(siblingsPath, () => ask(siblingsPath)),
        asksRoleLast ? null : askMayEdit(),
      ]);
      if (isGranted(siblings)) {
        show({ name: listOf<Group>(siblings.data).find((one) => String(one.id) === id)?.name ?? '' });
      }
      show({ members: listOf(granted(members)) });
      show({ mayEdit: known ?? (await askMayEdit()) });
    });
  };

  readonly removeMember = ({ id, phone, displayName, realName }: TeamMember): void => {
    const { membersPath, removal, texts } = this.place;
    const path = membersPath + address`/${id}`;
    sendIfConfirmed(
      removal(nameWithPhone(phone, realName, displayName)),
      { method: 'DELETE', path, done: texts.removed, failure: '移除失败' },
      this.load,
    );
  };
}

interface PickerState {
  isOpen: boolean;
  candidates: Candidate[];
  /** Ids of the selected people, in the order of selection. */
  picked: Id[];
  search: string;
}

/**
 * State of the dialog for adding members. Closing it keeps the candidates and the search, but not the
 * selection.
 */
export class MemberPicker extends Loaded<PickerState> {
  constructor(private readonly members: Members) {
    super({ isOpen: false, candidates: [], picked: [], search: '' }, false);
  }

  readonly openPicker = (): Promise<void> => {
    this.change({ isOpen: true });
    return this.load();
  };

  readonly load = (): Promise<void> => {
    const { candidatesPath, hasPagedCandidates, texts } = this.members.place;
    return this.loading(async (show) => {
      const candidates = hasPagedCandidates
        ? await askAllPages<Candidate>(candidatesPath, texts.noCandidates)
        : listOf<Candidate>(granted(await ask(candidatesPath), texts.noCandidates));
      show({ candidates });
    });
  };

  readonly close = (): void => this.change({ isOpen: false, picked: [] });

  readonly setSearch = (search: string): void => this.change({ search });

  readonly togglePick = (id: Id): void => {
    const { picked } = this.current();
    this.change({ picked: picked.includes(id) ? picked.filter((other) => other !== id) : [...picked, id] });
  };

  readonly confirmAdd = async (): Promise<void> => {
    const { membersPath, texts } = this.members.place;
    const userIds = this.current().picked;
    if (!membersPath || userIds.length === 0) return sayInputProblem(texts.nonePicked);
    const addition = { path: membersPath, body: { userIds }, done: texts.added, failure: '添加失败' };
    if (!(await send({ method: 'POST', ...addition }))) return;
    this.close();
    await this.members.load();
  };
}

export const matching = (place: Place, candidates: Candidate[], search: string): Candidate[] =>
  candidates.filter((person) => place.searchedIn(person).some((text) => text?.includes(search)));
