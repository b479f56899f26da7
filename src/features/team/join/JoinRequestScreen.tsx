import { useEffect, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useOnNetworkBack } from '@/core/navigation/focus';
import { useNetBack } from '@/core/navigation/safeRouter';
import { mayReviewRequests } from '@/core/session/roles';
import { FailureBanner } from '@/records/base/answers/Unanswered';
import { Button, EmptyState, ListCard, Loading, Segmented, type SegmentedOption, Text } from '@/ui';

import type { Group, Team } from '../backend/records';
import { ListScreen } from '../parts/ListScreen';
import { Detail, GroupSummary, Stack, TeamSummary, TitleLine } from '../parts/pieces';
import { usePull } from '../parts/usePull';
import { OwnRequestCard, ReviewCard, TargetCard } from './cards';
import { JoinRequests, type JoinTab } from './JoinRequests';
import {
  actionFor,
  applicantOf,
  type JoinRequest,
  KIND_LABELS,
  standingHint,
  type Target,
  type TargetKind,
} from './joinRules';
import { NoteDialog } from './NoteDialog';

const TABS: SegmentedOption<JoinTab>[] = [
  { value: 'apply', label: '申请' },
  { value: 'mine', label: '我的申请' },
  { value: 'review', label: '待审核' },
];

export function JoinRequestScreen() {
  const back = useNetBack('/network/account');
  const [requests] = useState(() => new JoinRequests());
  const { tab: chosen, standing, isMembershipConfirmed, isReviewing } = useWatched(requests);
  const teams = useWatched(requests.teams);
  const mine = useWatched(requests.mine);
  const pending = useWatched(requests.pending);
  const [target, setTarget] = useState<Target | null>(null);
  const [rejected, setRejected] = useState<JoinRequest | null>(null);
  const refresh = usePull(requests.refresh);
  useEffect(() => void requests.load(), [requests]);
  useOnNetworkBack(() => isMembershipConfirmed || requests.refresh());

  const tabs = TABS.filter(({ value }) => value !== 'review' || mayReviewRequests(standing.role));
  const tab = tabs.some(({ value }) => value === chosen) ? chosen : 'mine';
  const frame = {
    header: { title: '申请加入团队 / 小组', onBack: back },
    top: <Segmented look="underline" options={tabs} value={tab} onChange={requests.open} />,
    refresh,
  };
  const offer = (kind: TargetKind, { id, name }: Group) => {
    const offered = { kind, id, name };
    return { target: offered, action: actionFor(offered, standing, mine.items), onApply: setTarget };
  };

  return (
    <>
      {tab === 'apply' && (
        <ListScreen<Team>
          {...frame}
          items={teams.items}
          source={requests.teams}
          before={
            <Stack>
              {(isMembershipConfirmed || standing.teamId) && (
                <ListCard tone="primary">
                  <Detail>{standingHint(standing)}</Detail>
                </ListCard>
              )}
              <TitleLine title="团队" />
            </Stack>
          }
          card={(team) => (
            <TargetCard {...offer('team', team)}>
              <TeamSummary team={team} />
            </TargetCard>
          )}
          empty={<EmptyState icon="sitemap" title="暂无团队可申请" />}
          after={<OwnTeamGroups requests={requests} offer={(group) => offer('group', group)} />}
        />
      )}
      {tab === 'mine' && (
        <ListScreen<JoinRequest>
          {...frame}
          items={mine.items}
          source={requests.mine}
          card={(request) => <OwnRequestCard request={request} onApply={setTarget} />}
          empty={
            <EmptyState
              icon="paper-plane"
              title="暂无申请记录"
              hint="切换到「申请」页提交加入团队 / 小组的申请"
            />
          }
        />
      )}
      {tab === 'review' && (
        <ListScreen<JoinRequest>
          {...frame}
          items={pending.items}
          source={requests.pending}
          before={<ReloadHeading title="待我审核的加入申请" onReload={requests.pending.load} />}
          card={(request) => (
            <ReviewCard
              request={request}
              isReviewing={isReviewing}
              onApprove={() => requests.review(request, true)}
              onReject={() => setRejected(request)}
            />
          )}
          empty={<EmptyState title="暂无待审核的申请" hint="有新的加入团队 / 小组申请时会显示在这里" />}
        />
      )}
      {target && (
        <NoteDialog
          title={`申请加入${KIND_LABELS[target.kind]}`}
          subject={target.name}
          label="备注（选填）"
          placeholder="如：我是 XX 公司业务员，希望加入该团队"
          action="提交申请"
          onSend={async (note) => (await requests.apply(target, note)) && setTarget(null)}
          onClose={() => setTarget(null)}
        />
      )}
      {rejected && (
        <NoteDialog
          title="拒绝加入申请"
          subject={applicantOf(rejected)}
          label="拒绝理由（选填）"
          placeholder="如：信息不实 / 暂不符合条件"
          action="确认拒绝"
          tone="danger"
          onSend={(reason) => requests.review(rejected, false, reason, () => setRejected(null))}
          onClose={() => setRejected(null)}
        />
      )}
    </>
  );
}

const ReloadHeading = ({ title, onReload }: { title: string; onReload: () => unknown }) => (
  <TitleLine title={title}>
    <Button label="刷新" icon="rotate" kind="text" small onPress={onReload} />
  </TitleLine>
);

const Notice = ({ title, text }: { title: string; text: string }) => (
  <ListCard>
    <Text strong>{title}</Text>
    <Detail>{text}</Detail>
  </ListCard>
);

interface OwnTeamGroupsProps {
  requests: JoinRequests;
  offer: (group: Group) => Omit<Parameters<typeof TargetCard>[0], 'children'>;
}

function OwnTeamGroups({ requests, offer }: OwnTeamGroupsProps) {
  const { standing, isMembershipConfirmed } = useWatched(requests);
  const { teamId, teamName } = standing;
  const { items, isLoading, isKnown } = useWatched(requests.groups);
  if (!teamId) {
    return !isMembershipConfirmed ? null : (
      <ListCard>
        <EmptyState
          icon="users"
          title="加入团队后才能申请小组"
          hint="请先在上方选择并申请一个团队，审核通过后这里会出现该团队的小组。"
        />
      </ListCard>
    );
  }
  return (
    <Stack>
      <ReloadHeading title="当前团队下的小组" onReload={requests.loadGroups} />
      {!!teamName && <Detail>{`所属团队：${teamName}`}</Detail>}
      {isLoading && <Loading size="small" />}
      {items.map((group) => (
        <TargetCard key={group.id} {...offer(group)}>
          <GroupSummary group={group} />
        </TargetCard>
      ))}
      {!isKnown && !isLoading && <FailureBanner inset onRetry={requests.loadGroups} />}
      {isKnown && items.length === 0 && !isLoading && (
        <Notice title="该团队暂无小组" text="如需划分小组，请联系团队负责人 / 管理员创建后再申请。" />
      )}
    </Stack>
  );
}
