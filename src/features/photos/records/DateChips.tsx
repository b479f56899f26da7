import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Banner, CardDialog, ChipRow, radius, space, TextField } from '@/ui';

import { DATE_CHIPS, type DateChip, type PhotoFilter } from './photoFilter';
import type { PhotoList } from './PhotoList';

type DateChipsProps = { list: PhotoList } & Pick<PhotoFilter, 'chip' | 'customStart' | 'customEnd'>;

/** Selects the days whose photos are shown. A custom range applies with every keystroke. */
export function DateChips({ list, chip, customStart, customEnd }: DateChipsProps) {
  const [isAsking, setAsking] = useState(false);
  const close = () => setAsking(false);
  const choose = (next: DateChip) => {
    list.chooseChip(next);
    setAsking(next === 'custom');
  };
  const confirm = () => {
    list.chooseChip('custom');
    close();
  };
  return (
    <View>
      <ChipRow fill options={DATE_CHIPS} value={chip} onChange={choose} />
      {chip === 'custom' && !!customStart && !!customEnd && (
        <View style={styles.range}>
          <Banner
            icon="calendar-days"
            text={`${customStart} ~ ${customEnd}`}
            action={{ label: '修改', onPress: () => setAsking(true) }}
          />
        </View>
      )}
      {isAsking && (
        <CardDialog
          title="自定义日期范围"
          onClose={close}
          buttons={[
            { label: '取消', onPress: close },
            { label: '确定', onPress: confirm },
          ]}
        >
          <TextField
            label="开始日期"
            placeholder="YYYY-MM-DD"
            value={customStart}
            onChangeText={(text) => list.applyFilter({ customStart: text })}
          />
          <TextField
            label="结束日期"
            placeholder="YYYY-MM-DD"
            value={customEnd}
            onChangeText={(text) => list.applyFilter({ customEnd: text })}
          />
        </CardDialog>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  range: { marginTop: space.xs, borderRadius: radius.field, overflow: 'hidden' },
});
