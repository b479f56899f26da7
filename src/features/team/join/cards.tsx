import type { ReactNode } from 'react';

import { Badge, Button, decisionColors, hues, ListCard, Text } from '@/ui';

import { Detail, Line, TitleLine } from '../parts/pieces';
import {
  applicantOf,
  type CardAction,
  type JoinRequest,
  KIND_LABELS,
  submittedAt,
  type Target,
  targetOf,
} from './joinRules';

interface TargetCardProps {
  target: Target;
  action: CardAction;
  onApply: (target: Target) => void;
  children: ReactNode;
}

/** A team or group, and what the user can do about it. */
export function TargetCard({ target, action, onApply, children }: TargetCardProps) {
  return (
    <ListCard>
      {children}
      {action === 'mine' && (
        <Badge label={`当前所在${KIND_LABELS[target.kind]}`} icon="check" {...decisionColors.yes} />
      )}
      {action === 'pending' && (
        <Badge label="已申请，待审核" icon="hourglass-half" {...decisionColors.open} />
      )}
      {action === 'other' && <Badge label="已加入其他小组" {...decisionColors.open} />}
      {action === 'apply' && <Button label="申请加入" kind="soft" small onPress={() => onApply(target)} />}
    </ListCard>
  );
}

function StatusBadge({ status }: { status: string }) {
  if (status === 'approved') return <Badge label="已通过" {...decisionColors.yes} />;
  if (status === 'rejected') return <Badge label="已拒绝" {...decisionColors.no} />;
  return <Badge label="待审核" {...decisionColors.open} />;
}

const Submission = ({ request }: { request: JoinRequest }) => (
  <>
    <Detail>{`提交时间：${submittedAt(request)}`}</Detail>
    {!!request.note && <Detail>{`备注：${request.note}`}</Detail>}
  </>
);

export function OwnRequestCard({
  request,
  onApply,
}: {
  request: JoinRequest;
  onApply: (target: Target) => void;
}) {
  const target = targetOf(request);
  const isRejected = request.status === 'rejected';
  return (
    <ListCard>
      <TitleLine title={`${KIND_LABELS[target.kind]}：${target.name}`}>
        <StatusBadge status={request.status} />
      </TitleLine>
      <Submission request={request} />
      {isRejected && !!request.rejectReason && (
        <Detail color={hues.danger.strong}>{`拒绝理由：${request.rejectReason}`}</Detail>
      )}
      {isRejected && <Button label="重新申请" kind="soft" small onPress={() => onApply(target)} />}
    </ListCard>
  );
}

interface ReviewCardProps {
  request: JoinRequest;
  isReviewing: boolean;
  onApprove: () => unknown;
  onReject: () => void;
}

export function ReviewCard({ request, isReviewing, onApprove, onReject }: ReviewCardProps) {
  const { kind, name } = targetOf(request);
  return (
    <ListCard>
      <TitleLine title={applicantOf(request)}>
        <StatusBadge status="pending" />
      </TitleLine>
      <Text>{`申请加入：${KIND_LABELS[kind]} · ${name}`}</Text>
      <Detail>{`手机号：${request.applicantPhone || '-'}`}</Detail>
      <Submission request={request} />
      <Line>
        <Button label="通过" tone="success" kind="soft" small grow busy={isReviewing} onPress={onApprove} />
        <Button label="拒绝" tone="danger" kind="soft" small grow disabled={isReviewing} onPress={onReject} />
      </Line>
    </ListCard>
  );
}
