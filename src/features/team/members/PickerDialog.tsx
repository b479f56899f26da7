import { StyleSheet, useWindowDimensions, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import {
  ButtonRow,
  CardFrame,
  EmptyState,
  List,
  Loading,
  Overlay,
  PickRow,
  SearchBox,
  space,
  Text,
} from '@/ui';

import { matching, type MemberPicker } from './Members';
import type { Candidate, Place } from './places';

interface PickerDialogProps {
  picker: MemberPicker;
  place: Place;
  /** Called by the back button, which leaves the screen together with the picker. */
  onBack: () => void;
}

/** Fraction of the window's height. Fixed, so that the search field doesn't move with the number of results. */
const HEIGHT = 0.75;

export function PickerDialog({ picker, place, onBack }: PickerDialogProps) {
  const { isOpen } = useWatched(picker);
  if (!isOpen) return null;
  return (
    <Overlay onBack={onBack}>
      <PickerCard picker={picker} place={place} />
    </Overlay>
  );
}

function PickerCard({ picker, place }: Omit<PickerDialogProps, 'onBack'>) {
  const { candidates, picked, search, isLoading, isKnown, refusal } = useWatched(picker);
  const { height } = useWindowDimensions();
  return (
    <CardFrame label={place.texts.picker} maxWidth={400}>
      <View style={[styles.card, { height: height * HEIGHT }]}>
        <View style={styles.head}>
          <Text variant="title" role="heading">
            {place.texts.picker}
          </Text>
          <SearchBox value={search} onChange={picker.setSearch} placeholder="搜索手机号 / 昵称" />
        </View>
        <List
          data={matching(place, candidates, search)}
          extraData={picked}
          // Keyed by index, so that typing changes the texts of the rows instead of creating new ones.
          keyExtractor={(_, index) => String(index)}
          renderItem={({ item }) => (
            <CandidateRow person={item} place={place} isPicked={picked.includes(item.id)} picker={picker} />
          )}
          ListEmptyComponent={
            isLoading ? (
              <Loading size="small" />
            ) : isKnown ? (
              <EmptyState icon="magnifying-glass" title="无匹配用户" />
            ) : (
              <LoadFailure reason={refusal} onRetry={picker.load} />
            )
          }
          keyboardShouldPersistTaps="handled"
          windowSize={2}
          style={styles.list}
        />
        <ButtonRow
          buttons={[
            { label: '取消', onPress: picker.close },
            { label: `添加 (${picked.length})`, onPress: picker.confirmAdd },
          ]}
        />
      </View>
    </CardFrame>
  );
}

interface CandidateRowProps {
  person: Candidate;
  place: Place;
  isPicked: boolean;
  picker: MemberPicker;
}

function CandidateRow({ person, place, isPicked, picker }: CandidateRowProps) {
  return (
    <PickRow
      item={{
        value: String(person.id),
        label: place.nameOf(person),
        detail: place.candidateLine(person),
        detailLines: 2,
      }}
      selected={isPicked}
      multi
      onPress={() => picker.togglePick(person.id)}
    />
  );
}

const styles = StyleSheet.create({
  card: { flexShrink: 1, gap: space.s },
  head: { gap: space.m, paddingHorizontal: space.l, paddingTop: space.l },
  list: { flex: 1 },
});
