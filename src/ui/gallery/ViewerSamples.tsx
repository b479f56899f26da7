import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import {
  Button,
  FilePreview,
  PhotoPager,
  PhotoZoomModal,
  PlainViewer,
  Section,
  showToast,
  SmartImage,
  space,
  useAddressDialog,
} from '@/ui';

/** Returns a picture with small print, to see how sharp it stays. */
function drawing(title: string, color: string, width = 1200, height = 1600) {
  const lines = Array.from({ length: 30 }, (_, line) => {
    const text = `第 ${line + 1} 行 电表读数 00${line} `.repeat(4);
    return `<text x="80" y="${300 + line * 40}" font-size="24">${text}</text>`;
  });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="${color}"/><text x="80" y="200" font-size="120">${title}</text>${lines.join('')}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

const photos = [
  { key: '1', uri: drawing('门头照', '#BFDBFE') },
  { key: '2', uri: drawing('电表', '#FFFFFF', 1600, 1200) },
  { key: '3', uri: drawing('合同', '#FEF3C7') },
];
const names = ['照片', '翻页', '图片文件', 'PDF 文件', '普通大图'] as const;

export function ViewerSamples() {
  const [open, setOpen] = useState<(typeof names)[number] | null>(null);
  const showAddress = useAddressDialog();
  const close = () => setOpen(null);
  const say = (title: string) => () => showToast({ kind: 'info', title });
  const [first] = photos;
  return (
    <>
      <Section title="看图" icon="image">
        <View style={styles.buttons}>
          {names.map((name) => (
            <Button key={name} label={name} kind="soft" onPress={() => setOpen(name)} />
          ))}
        </View>
      </Section>
      <Section title="加载、失败、显示" icon="images">
        <View style={styles.buttons}>
          {['', 'file:///missing.jpg', first!.uri].map((uri) => (
            <SmartImage key={uri} uri={uri} style={styles.thumb} />
          ))}
        </View>
      </Section>
      <Button
        label="地址"
        kind="soft"
        onPress={() =>
          showAddress({ title: '喀什某某酒店', address: '疏勒县某某路 1 号', onNavigate: say('导航') })
        }
      />
      <PhotoZoomModal visible={open === '照片'} uri={first!.uri} onClose={close} />
      {open === '翻页' && (
        <PhotoPager photos={photos} index={1} onClose={close} onShare={(at) => say(`分享 ${at + 1}`)()} />
      )}
      {(open === '图片文件' || open === 'PDF 文件') && (
        <FilePreview
          file={{
            uri: first!.uri,
            type: open === 'PDF 文件' ? 'pdf' : 'image',
            name: '喀什某某国际大酒店管理有限责任公司购售电合同 2026 年度.pdf',
          }}
          onClose={close}
          onSave={say('保存')}
          onShare={say('分享')}
          pdfTitle="PDF 文件"
          pdfButtons={[
            { label: '打开 PDF', onPress: say('打开') },
            { label: '分享', kind: 'outline', onPress: say('分享') },
          ]}
        />
      )}
      {open === '普通大图' && <PlainViewer uri={photos[1]!.uri} onClose={close} />}
    </>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m, paddingVertical: space.s },
  thumb: { width: 72, height: 72 },
});
