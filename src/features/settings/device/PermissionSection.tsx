import { useEffect, useState } from 'react';
import { View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { Badge, colors, hues, Row, Section, Text, useAlert } from '@/ui';

import { PermissionPanel, PERMISSIONS } from './PermissionPanel';

export function PermissionSection() {
  const alert = useAlert();
  const [panel] = useState(() => new PermissionPanel(alert));
  useEffect(() => void panel.load(), [panel]);
  return (
    <Section title="权限管理" icon="shield-halved" collapsible>
      <PermissionRows panel={panel} />
    </Section>
  );
}

function PermissionRows({ panel }: { panel: PermissionPanel }) {
  const { granted, requesting } = useWatched(panel);
  // This component is mounted each time the section is opened.
  useEffect(() => void panel.query(), [panel]);
  return (
    <>
      <Text variant="small" color={colors.textMuted}>
        点击未授权项可直接申请；已授权项点击进入系统设置调整
      </Text>
      {PERMISSIONS.map(({ key, label, desc, icon }) => {
        const hue = granted[key] ? hues.success : hues.neutral;
        const status = requesting === key ? '申请中' : granted[key] ? '已授权' : '未授权';
        return (
          <Row
            key={key}
            label={label}
            hint={desc}
            icon={icon}
            iconColor={hue.bright}
            right={
              <View>
                <Badge label={status} bg={hue.tint} text={hue.strong} />
              </View>
            }
            // Not awaited, since a request that is never answered would block the row.
            onPress={() => void panel.handlePermissionPress(key, label, desc)}
          />
        );
      })}
    </>
  );
}
