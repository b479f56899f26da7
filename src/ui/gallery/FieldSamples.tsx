import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import {
  PasswordInput,
  PhotoGrid,
  PhotoStrip,
  SearchBox,
  Section,
  space,
  SwitchRow,
  TextField,
  type Photo,
} from '@/ui';

/** Returns a plain coloured picture that needs no file. */
function picture(color: string, caption: string): Photo {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200"><rect width="200" height="200" fill="${color}"/></svg>`;
  return { caption, uri: `data:image/svg+xml,${encodeURIComponent(drawing)}` };
}

const samplePhotos = [
  picture('#93C5FD', '门头照 2026-03-05 09:07'),
  picture('#86EFAC', '电表'),
  { uri: 'file:///missing.jpg', caption: '找不到的照片' },
];

export function FieldSamples() {
  const [name, setName] = useState('喀什某某酒店');
  const [phone, setPhone] = useState('138001380');
  const [price, setPrice] = useState('0.385');
  const [note, setNote] = useState('');
  const [password, setPassword] = useState('');
  const [search, setSearch] = useState('');
  const [remind, setRemind] = useState(true);
  const [photos, setPhotos] = useState(samplePhotos);
  return (
    <>
      <SearchBox
        value={search}
        onChange={setSearch}
        onSubmit={() => {}}
        placeholder="搜索名称/电话/地址…"
        button="搜索"
        history={{ entries: ['喀什', '酒店'], onClear: () => {} }}
      />
      <Section title="基本信息" icon="building">
        <View style={styles.form}>
          <TextField label="店招名称" required value={name} onChangeText={setName} />
          <TextField
            label="联系电话"
            keypad="phone"
            value={phone}
            onChangeText={setPhone}
            error="请输入11位手机号"
          />
          <View style={styles.pair}>
            <TextField
              label="电价"
              keypad="decimal"
              unit="元/度"
              value={price}
              onChangeText={setPrice}
              wrapperStyle={styles.half}
            />
            <TextField
              label="月用电量"
              keypad="decimal"
              unit="万度"
              placeholder="0"
              wrapperStyle={styles.half}
            />
          </View>
          <TextField label="地址" value="疏勒县某某路 1 号" editable={false} hint="由地图选点得到" />
          <TextField
            label="跟进记录"
            lines={3}
            counter={200}
            value={note}
            onChangeText={setNote}
            placeholder="说说这次拜访"
          />
          <PasswordInput label="密码" placeholder="请输入密码" value={password} onChangeText={setPassword} />
        </View>
      </Section>
      <Section title="提醒" icon="bell">
        <SwitchRow title="到期提醒" hint="合同到期前 30 天开始" value={remind} onChange={setRemind}>
          <SwitchRow title="同步到日历" value={false} onChange={() => {}} />
        </SwitchRow>
        <SwitchRow title="后台定位" hint="由管理员设置" value disabled onChange={() => {}} />
      </Section>
      <Section title="照片" icon="camera">
        <View style={styles.form}>
          <PhotoGrid
            photos={photos}
            onAdd={() => {}}
            onRemove={(photo) => setPhotos(photos.filter((other) => other !== photo))}
            onOpen={() => {}}
          />
          <PhotoStrip photos={samplePhotos} onOpen={() => {}} />
        </View>
      </Section>
    </>
  );
}

const styles = StyleSheet.create({
  form: { gap: space.l, paddingVertical: space.s },
  pair: { flexDirection: 'row', gap: space.m },
  half: { flex: 1 },
});
