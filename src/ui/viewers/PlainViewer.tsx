import { StyleSheet, View } from 'react-native';

import { IconButton } from '../controls/Button';
import { SmartImage } from './SmartImage';
import { ViewerBar, ViewerFrame } from './ViewerFrame';

type PlainViewerProps = {
  uri: string;
  onClose: () => void;
  /** Background; one of the values of `dim`. */
  background?: string;
};

/** Full-screen picture without zoom. */
export function PlainViewer({ uri, onClose, background }: PlainViewerProps) {
  return (
    <ViewerFrame onClose={onClose} background={background}>
      <SmartImage uri={uri} contentFit="contain" dark style={StyleSheet.absoluteFill} />
      <ViewerBar>
        <View />
        <IconButton icon="xmark" label="关闭" kind="floating" onPress={onClose} />
      </ViewerBar>
    </ViewerFrame>
  );
}
