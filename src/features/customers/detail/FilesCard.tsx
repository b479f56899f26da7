import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { chineseDate } from '@/core/lib/dateText';
import { type Fields, firstTruthy } from '@/records/base/fields';
import type { CustomerFile } from '@/records/base/types';
import { Button, colors, hues, Icon, Section, SourceSheet, space, Text, Touchable } from '@/ui';

import { FILE_TITLES, type FileKind, type FileSource } from './CustomerDetail';

export interface PreviewedFile {
  uri: string;
  type: 'image' | 'pdf';
  name: string;
}

const SOURCES = [
  { key: 'gallery', icon: 'images', label: '从相册选择图片' },
  { key: 'files', icon: 'file-pdf', label: '选择PDF文件' },
] as const;

const LOOKS = {
  bill: { icon: 'receipt', tone: 'warning' },
  contract: { icon: 'file-contract', tone: 'purple' },
} as const;

type FilesCardProps = {
  bills: readonly CustomerFile[] | null;
  contracts: readonly CustomerFile[] | null;
  /** Returns whether a file was added. */
  onAdd: (kind: FileKind, source: FileSource) => Promise<boolean>;
  onOpen: (file: PreviewedFile) => void;
};

export function FilesCard({ bills, contracts, onAdd, onOpen }: FilesCardProps) {
  const [added, setAdded] = useState<FileKind | null>(null);
  return (
    <Section>
      <FileList kind="bill" files={bills} onAdd={setAdded} onOpen={onOpen} />
      <View style={styles.line} />
      <FileList kind="contract" files={contracts} onAdd={setAdded} onOpen={onOpen} />
      {added && (
        <SourceSheet
          title={`添加${FILE_TITLES[added]}`}
          sources={SOURCES}
          staysOpen
          onSelect={async (source) => {
            if (await onAdd(added, source)) setAdded(null);
          }}
          onClose={() => setAdded(null)}
        />
      )}
    </Section>
  );
}

type FileListProps = {
  kind: FileKind;
  /** Null while unknown. */
  files: readonly CustomerFile[] | null;
  onAdd: (kind: FileKind) => void;
  onOpen: (file: PreviewedFile) => void;
};

function FileList({ kind, files, onAdd, onOpen }: FileListProps) {
  const { icon, tone } = LOOKS[kind];
  const title = FILE_TITLES[kind];
  return (
    <View style={styles.list}>
      <View style={styles.title}>
        <Icon name={icon} color={hues[tone].bright} aligned />
        <Text variant="emphasis" role="heading" style={styles.fill}>
          {title}
        </Text>
        <Button label="添加" icon="plus" kind="soft" small onPress={() => onAdd(kind)} />
      </View>
      {files?.length === 0 && (
        <Text variant="small" color={colors.textMuted}>
          {`暂无${title}`}
        </Text>
      )}
      {files?.map((file) => (
        <FileRow key={file.id} file={file} onOpen={onOpen} />
      ))}
    </View>
  );
}

function FileRow({ file, onOpen }: { file: CustomerFile; onOpen: (file: PreviewedFile) => void }) {
  const text = (...names: string[]) => (firstTruthy(file as unknown as Fields, ...names) ?? '') as string;
  const name = text('file_name');
  const isPdf = file.file_type === 'pdf' || /\.pdf$/i.test(name);
  const uri = text('file_uri', 'local_uri', 'file_path');
  const type = file.file_type === 'pdf' ? 'pdf' : 'image';
  return (
    <Touchable
      onPress={() => uri && onOpen({ uri, type, name: name || '文件' })}
      aria-label={name}
      style={styles.file}
      pressedStyle={styles.pressed}
    >
      <Icon name={isPdf ? 'file-pdf' : 'image'} color={colors.textMuted} aligned />
      <View style={styles.fill}>
        <Text numberOfLines={1}>{name}</Text>
        <Text variant="small" color={colors.textMuted}>
          {`${isPdf ? 'PDF文件' : '图片'} · ${chineseDate(text('created_at', 'uploaded_at'))}`}
        </Text>
      </View>
      <Icon name="chevron-right" size={14} color={colors.disabled} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  list: { gap: space.s, paddingVertical: space.s },
  title: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  file: { flexDirection: 'row', alignItems: 'center', gap: space.m, minHeight: 52 },
  pressed: { backgroundColor: colors.pressed },
  fill: { flex: 1 },
  line: { height: 1, backgroundColor: colors.border },
});
