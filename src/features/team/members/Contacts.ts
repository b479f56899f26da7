import { listOf } from '@/core/backend/envelope';

import { Loaded } from '../backend/lists';
import {
  type Group,
  groupsPath,
  type Id,
  ME,
  type Membership,
  type TeamMember,
  teamPath,
} from '../backend/records';
import { ask, granted, isGranted } from '../backend/request';

export interface Directory {
  own: Membership;
  members: TeamMember[];
  groups: Group[];
}

async function askDirectory(): Promise<Directory> {
  const own = granted(await ask<Membership | null>(ME)) ?? {};
  if (!own.team_id) return { own, members: [], groups: [] };
  const [members, groups] = await Promise.all([
    ask(`${teamPath(own.team_id)}/members`),
    ask(groupsPath(own.team_id)),
  ]);
  return {
    own,
    members: listOf(granted(members, '加载团队成员失败')),
    groups: isGranted(groups) ? listOf(groups.data) : [],
  };
}

/** Members and groups of the user's own team. */
export class Contacts extends Loaded<Directory> {
  constructor() {
    super({ own: {}, members: [], groups: [] });
  }

  readonly load = (): Promise<void> =>
    this.loading(async (show, read) => show(await read('contacts', askDirectory)));
}

const groupName = (groups: Group[], id: Id) => groups.find((group) => group.id === id)?.name;

export const ownGroupName = ({ own, groups }: Directory): string =>
  own.group_name || (own.group_id ? groupName(groups, own.group_id) || '已加入' : '未加入小组');

/** A heading, or one row of a card. Cards are split into rows so that a large team isn't drawn all at once. */
export type ContactRow = { id: string } & (
  { kind: 'heading'; text: string; isOwn: boolean } | ({ isFirst: boolean; isLast: boolean } & Slice)
);
type Slice = { kind: 'title' | 'none'; text: string } | { kind: 'member'; member: TeamMember };

function card(id: string, slices: Slice[]): ContactRow[] {
  return slices.map((slice, index) => ({
    ...slice,
    id: `${id} ${index}`,
    isFirst: index === 0,
    isLast: index === slices.length - 1,
  }));
}

/** Returns the user's own group, then the others in the order in which their members appear. */
export function contactRows({ own, members, groups }: Directory): ContactRow[] {
  const mine: Slice[] = [];
  const others = new Map<Id, Slice[]>();
  for (const member of members) {
    const groupId = member.groupId || '';
    const isMine = groupId !== '' && groupId === own.group_id;
    if (!isMine && !others.has(groupId)) others.set(groupId, []);
    (isMine ? mine : others.get(groupId)!).push({ kind: 'member', member });
  }
  const otherCards = [...others].flatMap(([id, slices]) => {
    const name = id === '' ? '未分组' : groupName(groups, id) || '其他小组';
    return card(`group ${id}`, [{ kind: 'title', text: `${name}（${slices.length} 人）` }, ...slices]);
  });
  return [
    { id: 'own', kind: 'heading', text: `我的小组（${mine.length} 人）`, isOwn: true },
    ...card('own', mine.length > 0 ? mine : [{ kind: 'none', text: '本小组暂无其他成员' }]),
    { id: 'others', kind: 'heading', text: '团队其他成员', isOwn: false },
    ...(others.size > 0 ? otherCards : card('others', [{ kind: 'none', text: '暂无其他小组成员' }])),
  ];
}
