import { listOf } from '@/core/backend/envelope';
import { mayEditMembers } from '@/core/session/roles';

import { askAllPages, Loaded } from '../backend/lists';
import { address, type Group, type Id, ME, type TeamMember, withNumber } from '../backend/records';
import { ask, askLoosely, checked, isGranted, sayMissing, send, sendIfConfirmed } from '../backend/request';
import type { Candidate, Place } from './places';

const askMayEdit = async () => mayEditMembers((await askLoosely<{ role?: string } | null>(ME)).data?.role);

/** The members of a team or group, and whether the caller may change them. */
export class Members extends Loaded<{ members: TeamMember[]; name: string; mayEdit: boolean }> {
  constructor(readonly place: Place) {
    super({ members: [], name: '', mayEdit: false, isLoading: true });
  }

  readonly load = async (): Promise<void> => {
    const { id, membersPath, siblingsPath, asksRoleLast } = this.place;
    if (!membersPath) return;
    await this.loading(async (show) => {
      const [members, siblings, known] = await Promise.all([
        ask(membersPath),
        ask(siblingsPath),
        asksRoleLast ? null : askMayEdit(),
      ]);
      if (checked(members)) show({ members: listOf(members.data) });
      if (isGranted(siblings)) {
        show({ name: listOf<Group>(siblings.data).find((one) => String(one.id) === id)?.name ?? '' });
      }
      const mayEdit = known ?? (await askMayEdit());
      show({ mayEdit });
    });
  };

  readonly removeMember = ({ id, phone, displayName, realName }: TeamMember): void => {
    const { membersPath, removal, texts } = this.place;
    const path = membersPath + address`/${id}`;
    sendIfConfirmed(
      removal(withNumber(phone, realName, displayName)),
      { method: 'DELETE', path, done: texts.removed, failure: '移除失败' },
      this.load,
    );
  };
}

interface PickerState {
  isOpen: boolean;
  candidates: Candidate[];
  /** In the order of the picks. */
  picked: Id[];
  search: string;
}

/** Chooses who is added. Candidates and search outlast a closing, the picks don't. */
export class MemberPicker extends Loaded<PickerState> {
  constructor(private readonly members: Members) {
    super({ isOpen: false, candidates: [], picked: [], search: '', isLoading: false });
  }

  readonly openPicker = (): Promise<void> => {
    const { candidatesPath, hasPagedCandidates, texts } = this.members.place;
    this.change({ isOpen: true });
    return this.loading(async (show) => {
      if (hasPagedCandidates) {
        return show({ candidates: await askAllPages(candidatesPath, texts.noCandidates) });
      }
      const answer = await ask(candidatesPath);
      if (checked(answer, texts.noCandidates)) show({ candidates: listOf(answer.data) });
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
    if (!membersPath || userIds.length === 0) return sayMissing(texts.nonePicked);
    const addition = { path: membersPath, body: { userIds }, done: texts.added, failure: '添加失败' };
    if (!(await send({ method: 'POST', ...addition }))) return;
    this.close();
    await this.members.load();
  };
}

export const matching = (place: Place, candidates: Candidate[], search: string): Candidate[] =>
  candidates.filter((person) => place.searchedIn(person).some((text) => text?.includes(search)));
