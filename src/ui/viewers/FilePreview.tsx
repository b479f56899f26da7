import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Icon } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, iconSize, space } from '../basics/theme';
import { Button, type ButtonProps, IconButton } from '../controls/Button';
import { SmartImage } from './SmartImage';
import { ViewerFrame } from './ViewerFrame';
import { ZoomableImage } from './ZoomableImage';

type FilePreviewProps = {
  /** Another type than "image" or "pdf" shows nothing but its name. */
  file: { uri: string; type: string; name?: string | null };
  onClose: () => void;
  /** Buttons in the header of a picture. */
  onSave?: () => unknown;
  onShare?: () => unknown;
  /** Title above the name of a PDF, and its buttons. */
  pdfTitle: string;
  pdfButtons: ButtonProps[];
  /** Whether a picture can be pinched; yes unless given. */
  zoomable?: boolean;
};

/** Full-screen preview of a customer's picture or PDF. */
export function FilePreview({ file, onClose, onSave, onShare, zoomable = true, ...pdf }: FilePreviewProps) {
  const { top } = useSafeAreaInsets();
  const isImage = file.type === 'image';
  const action = (icon: 'download' | 'share-nodes' | 'xmark', label: string, onPress: () => unknown) => (
    <IconButton icon={icon} label={label} color={colors.onStrong} onPress={onPress} />
  );
  return (
    <ViewerFrame onClose={onClose}>
      <View style={[styles.header, { paddingTop: top }]}>
        <Text variant="emphasis" color={colors.onStrong} numberOfLines={1} style={styles.fill}>
          {file.name || '文件预览'}
        </Text>
        {isImage && onSave && action('download', '保存到相册', onSave)}
        {isImage && onShare && action('share-nodes', '分享', onShare)}
        {action('xmark', '关闭', onClose)}
      </View>
      {isImage && zoomable && <ZoomableImage uri={file.uri} style={styles.fill} />}
      {isImage && !zoomable && <SmartImage uri={file.uri} contentFit="contain" dark style={styles.fill} />}
      {file.type === 'pdf' && <PdfCard name={file.name} {...pdf} />}
    </ViewerFrame>
  );
}

type PdfCardProps = Pick<FilePreviewProps, 'pdfTitle' | 'pdfButtons'> & { name?: string | null };

function PdfCard({ name, pdfTitle, pdfButtons }: PdfCardProps) {
  return (
    <View style={styles.pdf}>
      <Icon name="file-pdf" size={iconSize.empty} color={colors.onStrong} />
      <Text variant="title" color={colors.onStrong}>
        {pdfTitle}
      </Text>
      {!!name && (
        <Text color={colors.onStrong} style={styles.name}>
          {name}
        </Text>
      )}
      <View style={styles.buttons}>
        {pdfButtons.map((button) => (
          <Button key={button.label} {...button} />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', paddingLeft: space.l, paddingRight: space.xs },
  fill: { flex: 1 },
  pdf: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: space.m, padding: space.xl },
  name: { textAlign: 'center' },
  buttons: { flexDirection: 'row', gap: space.m, marginTop: space.m },
});
