import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { DateField, TimeField } from '@/core/fields/DateField';
import { QuickNoteTemplates } from '@/core/fields/QuickNoteTemplates';
import { RegionPicker } from '@/core/fields/RegionPicker';
import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { space } from '@/ui/basics/theme';
import { TextField } from '@/ui/controls/TextField';
import { Gallery } from '@/ui/gallery/Gallery';
import { Section } from '@/ui/lists/Section';
import { PickerField } from '@/ui/pickers';

/** The component gallery, extended by the form fields for regions, dates and notes. */
export const DevGallery = () => <Gallery onBack={router.back} more={{ 业务: FormSamples }} />;

function FormSamples() {
  const [region, setRegion] = useState('喀什地区莎车县');
  const [openPicker, setOpenPicker] = useState<'form' | 'filter' | null>(null);
  const [day, setDay] = useState('');
  const [time, setTime] = useState('09:07');
  const [note, setNote] = useState('');
  return (
    <>
      <Section title="基本信息" icon="building">
        <View style={styles.form}>
          <PickerField
            label="所属地区"
            icon="location-dot"
            text={region}
            onPress={() => setOpenPicker('form')}
          />
          <PickerField
            label="地区筛选"
            icon="location-dot"
            text={region}
            placeholder="全部地区"
            onPress={() => setOpenPicker('filter')}
          />
          <DateField
            label="下次跟进"
            value={day}
            onChange={setDay}
            minimum={todayKey()}
            quick={[
              { label: '明天', value: todayKeyPlus(1) },
              { label: '后天', value: todayKeyPlus(2) },
              { label: '一周后', value: todayKeyPlus(7) },
            ]}
          />
          <View style={styles.pair}>
            <View style={styles.half}>
              <DateField label="日期" value={day} onChange={setDay} short />
            </View>
            <View style={styles.half}>
              <TimeField label="时间" value={time} onChange={setTime} />
            </View>
          </View>
        </View>
      </Section>
      <Section title="跟进记录" icon="note-sticky">
        <View style={styles.form}>
          <TextField lines={3} value={note} onChangeText={setNote} placeholder="说说这次拜访" />
          <QuickNoteTemplates onSelect={(text) => setNote(note ? `${note}\n${text}` : text)} />
        </View>
      </Section>
      <RegionPicker
        visible={openPicker !== null}
        value={region}
        allowClear={openPicker === 'filter'}
        onConfirm={setRegion}
        onClose={() => setOpenPicker(null)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  form: { gap: space.l, paddingVertical: space.s },
  pair: { flexDirection: 'row', gap: space.m },
  half: { flex: 1 },
});
