import { useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack } from '@/core/navigation/safeRouter';
import { EmptyState, hues, IconButton, iconSize, ListCard } from '@/ui';

import { idParam, type TeamMember } from '../backend/records';
import { ListScreen } from '../parts/ListScreen';
import { MemberPicker, Members } from './Members';
import { PersonLine } from './PersonLine';
import { PickerDialog } from './PickerDialog';
import { groupPlace, type Place, teamPlace } from './places';

export function NetworkTeamMembersScreen() {
  const place = teamPlace(idParam(useLocalSearchParams().id));
  return <MemberScreen key={place.membersPath} place={place} />;
}

export function NetworkGroupMembersScreen() {
  const { teamId, id } = useLocalSearchParams();
  const place = groupPlace(idParam(teamId), idParam(id));
  return <MemberScreen key={place.membersPath} place={place} />;
}

function MemberScreen({ place: given }: { place: Place }) {
  const back = useNetBack();
  const [list] = useState(() => new Members(given));
  const [picker] = useState(() => new MemberPicker(list));
  const { members, name, mayEdit } = useWatched(list);
  const { place } = list;
  useEffect(() => void list.load(), [list]);

  return (
    <ListScreen
      header={{
        title: name || place.texts.title,
        onBack: back,
        actions: mayEdit
          ? [
              {
                label: '添加成员',
                icon: 'user-plus',
                color: hues.primary.strong,
                onPress: () => void picker.openPicker(),
              },
            ]
          : [],
        note: mayEdit ? undefined : '只读',
      }}
      items={members}
      card={(member) => (
        <MemberCard
          name={place.nameOf(member)}
          member={member}
          onRemove={mayEdit ? list.removeMember : undefined}
        />
      )}
      source={list}
      empty={<EmptyState icon="users" title={mayEdit ? '暂无成员，点右上角添加' : '暂无成员'} />}
    >
      <PickerDialog picker={picker} place={place} onBack={back} />
    </ListScreen>
  );
}

interface MemberCardProps {
  name: string;
  member: TeamMember;
  onRemove?: (member: TeamMember) => void;
}

function MemberCard({ name, member, onRemove }: MemberCardProps) {
  return (
    <ListCard>
      <PersonLine name={name} member={member}>
        {onRemove && (
          <IconButton
            icon="xmark"
            label={`移除${name}`}
            tone="danger"
            size={iconSize.row}
            onPress={() => onRemove(member)}
          />
        )}
      </PersonLine>
    </ListCard>
  );
}
