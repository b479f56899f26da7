import { ScrollView, StyleSheet, View } from 'react-native';

import type { AppMode } from '@/core/session/connectionMode';
import { AGREEMENTS } from '@/core/start/agreements';
import { AgreementText } from '@/core/start/AgreementText';
import { useAgreementGate } from '@/core/start/useAgreementGate';
import { space } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';
import { CardDialog } from '@/ui/overlay/CardDialog';

interface AgreementDialogProps {
  edition: AppMode;
  onAgree: () => void;
  /** The button for refusing. With `isRequired`, the dialog can't be closed without an answer. */
  refusal: { label: string; onPress: () => void; isRequired?: boolean };
}

/** Shows an edition's agreement. The user must read to the end before agreeing. */
export function AgreementDialog({ edition, onAgree, refusal }: AgreementDialogProps) {
  const { title, text } = AGREEMENTS[edition];
  const { mayAgree, agreeLabel, reader } = useAgreementGate();
  return (
    <CardDialog title={title} locked={refusal.isRequired} onClose={refusal.onPress} ownScroll>
      <ScrollView style={styles.reader} {...reader}>
        <AgreementText text={text} />
      </ScrollView>
      <View style={styles.buttons}>
        <Button label={refusal.label} kind="outline" onPress={refusal.onPress} />
        <Button label={agreeLabel} grow disabled={!mayAgree} onPress={onAgree} />
      </View>
    </CardDialog>
  );
}

const styles = StyleSheet.create({
  reader: { minHeight: 150, maxHeight: 400, marginHorizontal: space.l },
  buttons: { flexDirection: 'row', gap: space.m, paddingHorizontal: space.l, paddingTop: space.l },
});
