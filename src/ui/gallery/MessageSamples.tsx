import { useState } from 'react';
import { View } from 'react-native';
import {
  BottomSheet,
  BusyCover,
  BusyPill,
  Button,
  CardDialog,
  PickList,
  Section,
  showAlert,
  showConfirm,
  showToast,
  SoftCover,
  SourceSheet,
  space,
  Text,
  TextField,
  useAlert,
} from '@/ui';

const paragraph = '提醒会在约定时间前 15 分钟出现在通知栏，并同步到手机日历。';
const towns = [
  '喀什市',
  '疏附县',
  '疏勒县',
  '英吉沙县',
  '泽普县',
  '莎车县',
  '叶城县',
  '麦盖提县',
  '岳普湖县',
  '伽师县',
].map((label) => ({ value: label, label }));

type Open = 'sheet' | 'source' | 'card' | 'list' | 'busy' | 'soft' | 'pill' | null;

export function MessageSamples() {
  const alert = useAlert();
  const [open, setOpen] = useState<Open>(null);
  const [town, setTown] = useState<string[]>([]);
  const [text, setText] = useState('');
  const close = () => setOpen(null);
  const forAWhile = (what: Open) => () => {
    setOpen(what);
    setTimeout(close, 2000);
  };
  const say = (yes: boolean) => showToast({ kind: 'info', title: yes ? '答：是' : '答：否' });
  const groups: Record<string, Record<string, () => unknown>> = {
    对话框: {
      提示: () => showAlert('提示', '请先选择客户'),
      长消息: () => showAlert('导入完成', `成功导入 12 条\n跳过重复 3 条\n\n${paragraph.repeat(12)}`),
      删除确认: () => showConfirm('删除确认', '删除后无法恢复，确定删除吗？', () => {}, { danger: true }),
      四个按钮: () =>
        showAlert('照片', '', [
          { text: '分享' },
          { text: '保存到相册' },
          { text: '删除', style: 'destructive' },
          { text: '取消', style: 'cancel' },
        ]),
      成功: async () => say(await alert.showSuccess('保存成功', '客户资料已更新')),
      询问: async () => say(await alert.showConfirm('客户已存在', '要打开已有的客户吗？')),
      警告: async () => say(await alert.showWarning('定位权限未开启')),
    },
    浮动提示: {
      成功提示: () =>
        showToast({ kind: 'success', title: '离线数据已同步', text: '成功补传 3 条，1 条稍后重试' }),
      错误提示: () => showToast({ kind: 'error', title: '加载失败', text: '请稍后重试' }),
      信息提示: () => showToast({ kind: 'info', text: '所有客户都已定位' }),
    },
    浮层: {
      底部面板: () => setOpen('sheet'),
      图片来源: () => setOpen('source'),
      卡片: () => setOpen('card'),
      选择列表: () => setOpen('list'),
    },
    等待: { 遮罩: forAWhile('busy'), 轻遮罩: forAWhile('soft'), 筛选中: forAWhile('pill') },
  };
  return (
    <View style={{ gap: space.m, minHeight: 600 }}>
      {Object.entries(groups).map(([title, samples]) => (
        <Section key={title} title={title}>
          <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: space.s, paddingVertical: space.s }}>
            {Object.entries(samples).map(([label, onPress]) => (
              <Button key={label} label={label} kind="soft" small onPress={onPress} />
            ))}
          </View>
        </Section>
      ))}
      {open === 'sheet' && (
        <BottomSheet
          title="筛选"
          onClose={close}
          footer={[
            { label: '重置', onPress: () => setText('') },
            { label: '确定', onPress: close },
          ]}
        >
          <TextField label="备注" value={text} onChangeText={setText} />
          <Text>{paragraph}</Text>
        </BottomSheet>
      )}
      {open === 'source' && (
        <SourceSheet
          title="添加照片"
          onClose={close}
          onSelect={(key) => showToast({ kind: 'info', title: key })}
          sources={[
            { key: 'camera', icon: 'camera', label: '拍照', hint: '带时间地点水印' },
            { key: 'gallery', icon: 'images', label: '从相册选择' },
          ]}
        />
      )}
      {open === 'card' && (
        <CardDialog
          title="新建提醒"
          onClose={close}
          buttons={[
            { label: '取消', onPress: close },
            { label: '保存', onPress: () => showAlert('提示', '请输入提醒内容') },
          ]}
        >
          <TextField label="内容" required value={text} onChangeText={setText} />
          <TextField label="备注" lines={2} />
          <Text>{paragraph}</Text>
        </CardDialog>
      )}
      {open === 'list' && (
        <CardDialog title="选择县市" onClose={close} ownScroll>
          <PickList items={towns} selected={town} onChange={setTown} multi />
        </CardDialog>
      )}
      {open === 'busy' && <BusyCover text="正在导出…" hint="请不要关闭应用" />}
      {open === 'soft' && <SoftCover text="正在统计…" />}
      {open === 'pill' && <BusyPill />}
    </View>
  );
}
