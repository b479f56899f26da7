import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { openDocument } from '@/features/photos';
import type { CustomerFile } from '@/records/base/types';
import { resolvePhotoUri } from '@/records/photos';
import {
  Button,
  colors,
  Icon,
  IconButton,
  radius,
  showAlert,
  SourceSheet,
  space,
  Text,
  Touchable,
  useAlert,
} from '@/ui';
import { FilePreview } from '@/ui/viewers';

import { addPickedFiles } from '../../pickedFiles';
import { useField, useFormFields } from '../FormContext';
import { FormSection } from './formParts';

type List = 'bills' | 'contracts';

const SOURCES = [
  { key: 'gallery', icon: 'images', label: '从相册选择', hint: '选择照片（JPG、PNG等图片格式）' },
  { key: 'files', icon: 'file-pdf', label: '从文件管理选择', hint: '选择PDF文档' },
] as const;

export function FilesSection({ areKnown }: { areKnown: boolean }) {
  const fields = useFormFields();
  const alert = useAlert();
  const [target, setTarget] = useState<List | null>(null);
  const [arriving, setArriving] = useState<List | null>(null);
  const [previewed, setPreviewed] = useState<CustomerFile | null>(null);

  const pick = async (list: List, source: 'gallery' | 'files') => {
    const failure = source === 'gallery' ? '从相册选择失败' : '从文件管理选择失败';
    setArriving(list);
    try {
      await addPickedFiles(fields, list, source);
    } catch (error) {
      console.warn(`${failure}:`, error);
      void alert.showWarning('错误', failure);
    }
    setArriving(null);
  };
  return (
    <FormSection title="电费账单和合同" icon="file-contract">
      <FileList
        list="bills"
        title="电费账单"
        emptyText={areKnown && '暂无电费账单'}
        busy={arriving === 'bills'}
        onAdd={() => setTarget('bills')}
        onOpen={setPreviewed}
      />
      <FileList
        list="contracts"
        title="合同"
        emptyText={areKnown && '暂无合同'}
        busy={arriving === 'contracts'}
        onAdd={() => setTarget('contracts')}
        onOpen={setPreviewed}
      />
      {target && (
        <SourceSheet
          title="选择文件来源"
          sources={SOURCES}
          onSelect={(source) => pick(target, source)}
          onClose={() => setTarget(null)}
        />
      )}
      {previewed && <Preview file={previewed} onClose={() => setPreviewed(null)} />}
    </FormSection>
  );
}

interface FileListProps {
  list: List;
  title: string;
  /** Text for an empty list; false while it is unknown whether there are files. */
  emptyText: string | false;
  /** Files are on their way into the list. */
  busy?: boolean;
  /** Omitted for a list without an "添加" button. */
  onAdd?: () => void;
  onOpen?: (file: CustomerFile) => void;
}

export function FileList({ list, title, emptyText, busy, onAdd, onOpen }: FileListProps) {
  const fields = useFormFields();
  const files = useField(list);
  return (
    <View style={styles.list}>
      <View style={styles.header}>
        <Text strong style={styles.fill}>
          {title}
        </Text>
        {onAdd && <Button label="添加" icon="plus" kind="soft" small busy={busy} onPress={onAdd} />}
      </View>
      {emptyText && files.length === 0 && (
        <Text variant="small" color={colors.textMuted}>
          {emptyText}
        </Text>
      )}
      {files.map((file) => (
        <FileRow
          key={file.id}
          file={file}
          onOpen={onOpen && (() => onOpen(file))}
          onRemove={() => fields.change({ [list]: files.filter((other) => other !== file) })}
        />
      ))}
    </View>
  );
}

const isPdfName = (name: string): boolean => /\.pdf$/i.test(name);

type FileRowProps = { file: CustomerFile; onOpen?: () => void; onRemove: () => void };

function FileRow({ file, onOpen, onRemove }: FileRowProps) {
  const isPdf = isPdfName(file.file_name);
  return (
    <View style={styles.row}>
      <Touchable onPress={onOpen} disabled={!onOpen} aria-label={file.file_name} style={styles.open}>
        <Icon name={isPdf ? 'file-pdf' : 'image'} color={colors.textMuted} />
        <View style={styles.fill}>
          <Text numberOfLines={1}>{file.file_name}</Text>
          <Text variant="small" color={colors.textMuted}>
            {`${isPdf ? 'PDF文件' : '图片'} · ${Math.round((file.file_size || 0) / 1024)}KB`}
          </Text>
        </View>
      </Touchable>
      <IconButton
        icon="trash-can"
        label={`删除${file.file_name}`}
        tone="danger"
        size={16}
        onPress={onRemove}
      />
    </View>
  );
}

function Preview({ file, onClose }: { file: CustomerFile; onClose: () => void }) {
  const uri = resolvePhotoUri(file.file_uri);
  const type = file.file_type || (isPdfName(file.file_name) ? 'pdf' : 'image');
  const open = async () => {
    const isOpened = await openDocument({ uri, type: 'pdf', name: file.file_name }).catch(() => false);
    if (!isOpened) showAlert('提示', '无法打开该文件');
  };
  return (
    <FilePreview
      file={{ uri, type, name: file.file_name }}
      zoomable={false}
      pdfTitle="PDF 预览"
      pdfButtons={[{ label: '用系统查看器打开', onPress: open }]}
      onClose={onClose}
    />
  );
}

const styles = StyleSheet.create({
  list: { gap: space.s },
  header: { flexDirection: 'row', alignItems: 'center' },
  fill: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: colors.page,
    borderRadius: radius.field,
  },
  open: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    paddingLeft: space.m,
    paddingVertical: space.s,
  },
});
