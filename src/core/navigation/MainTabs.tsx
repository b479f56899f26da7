import { Tabs } from 'expo-router/js-tabs';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Icon, type IconName } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, fixed, iconSize, textStyles } from '@/ui/basics/theme';

const TABS: { name: string; title: string; icon: IconName }[] = [
  { name: 'index', title: '客户', icon: 'users' },
  { name: 'stats', title: '统计', icon: 'chart-simple' },
  { name: 'profile', title: '我的', icon: 'user' },
];

/** Height of icon and label, without the system's navigation bar below. */
const BAR_HEIGHT = 58;

const unreadBadge = (count: number) => (count > 99 ? '99+' : count > 0 ? count : undefined);

/** The three tabs of both editions. `unread` is the number of unread messages, shown on the last tab. */
export function MainTabs({ unread = 0 }: { unread?: number }) {
  const { bottom } = useSafeAreaInsets();
  return (
    <Tabs
      screenOptions={{
        headerShown: false,
        tabBarActiveTintColor: fixed.blue,
        tabBarInactiveTintColor: fixed.tabInactive,
        tabBarLabelPosition: 'below-icon',
        tabBarLabel: ({ color, children }) => (
          <Text variant="caption" color={color as string}>
            {children}
          </Text>
        ),
        // Affects only the number in the badge.
        tabBarAllowFontScaling: false,
        tabBarStyle: {
          height: BAR_HEIGHT + bottom,
          backgroundColor: colors.surface,
          borderTopWidth: 1,
          borderTopColor: colors.border,
        },
        tabBarBadgeStyle: {
          backgroundColor: fixed.tabCount.bg,
          color: fixed.tabCount.text,
          fontSize: textStyles.count.fontSize,
        },
      }}
    >
      {TABS.map(({ name, title, icon }) => (
        <Tabs.Screen
          key={name}
          name={name}
          options={{
            title,
            tabBarIcon: ({ color }) => <Icon name={icon} color={color as string} size={iconSize.tab} />,
            tabBarBadge: name === 'profile' ? unreadBadge(unread) : undefined,
          }}
        />
      ))}
    </Tabs>
  );
}
