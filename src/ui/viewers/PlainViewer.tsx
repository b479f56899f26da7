import { StyleSheet, View } from 'react-native';

import { IconButton } from '../controls/Button';
import { SmartImage } from './SmartImage';
import { ViewerBar, ViewerFrame } from './ViewerFrame';

type PlainViewerProps = {
  uri: string;
  onClose: () => void;
  /** One of `dim`. */
  ground?: string;
};

/** A picture as large as the screen. */
export function PlainViewer({ uri, onClose, ground }: PlainViewerProps) {
  return (
    <ViewerFrame onClose={onClose} ground={ground}>
      <SmartImage uri={uri} contentFit="contain" dark style={StyleSheet.absoluteFill} />
      <ViewerBar>
        <View />
        <IconButton icon="xmark" label="关闭" kind="floating" onPress={onClose} />
      </ViewerBar>
    </ViewerFrame>
  );
}
