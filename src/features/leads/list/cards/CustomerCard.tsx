import { memo } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import type { Lead } from '@/records/base/leadTypes';
import { getCustomerStatusColor, getEntryStatusColor } from '@/records/vocabulary/statusColors';
import {
  Badge,
  CheckMark,
  type ColorPair,
  colors,
  copyWithToast,
  Fact,
  hues,
  Icon,
  type IconName,
  ListCard,
  MIN_TOUCH_SIZE,
  radius,
  space,
  Text,
  type Tone,
  Touchable,
} from '@/ui';

import { leadCustomerStatus, leadEntryStatus, leadName } from '../../rules/nameAndStatus';
import { getTagColor, parseTags } from '../../tags/tagText';
import type { LastFollowup } from '../lastFollowups';
import { cardPrice, contactOf, noteLine, usageLine } from './cardTexts';

/** Callbacks for the buttons of a card. */
export type CardHandlers = Record<
  | 'onPress'
  | 'onLongPress'
  | 'onQuickTag'
  | 'onQuickNote'
  | 'onCustomerStatusChange'
  | 'onEntryStatusChange'
  | 'onCall'
  | 'onAddressPress'
  | 'onCompanySearch'
  | 'onToggleSelect',
  (lead: Lead) => unknown
>;

interface CustomerCardProps extends CardHandlers {
  customer: Lead;
  lastFollowup: LastFollowup | null;
  /** Leads are being selected: the card, its phone number and its address can't be pressed. */
  batchMode: boolean;
  selected: boolean;
  isSaving: boolean;
}

/** A lead in the list, with its contact details, its status and buttons for frequent actions. */
export const CustomerCard = memo(function CustomerCard(props: CustomerCardProps) {
  const { customer: lead, lastFollowup, batchMode, selected, isSaving } = props;
  const { onPress, onLongPress, onQuickTag, onQuickNote, onCustomerStatusChange, onEntryStatusChange } =
    props;
  const { onCall, onAddressPress, onCompanySearch, onToggleSelect } = props;
  const [contact, usage, note] = [contactOf(lead), usageLine(lead), noteLine(lead, lastFollowup?.note)];
  const [status, entry] = [leadCustomerStatus(lead), leadEntryStatus(lead)];
  const openTags = () => onQuickTag(lead);
  const name = leadName(lead, '未命名');
  return (
    <ListCard
      onPress={batchMode ? undefined : () => onPress(lead)}
      onLongPress={batchMode ? undefined : () => onLongPress(lead)}
      tone={batchMode && selected ? 'primary' : undefined}
      label={name}
    >
      {batchMode && (
        <Touchable
          role="checkbox"
          aria-checked={selected}
          aria-label={name}
          repeat
          onPress={() => onToggleSelect(lead)}
          style={styles.mark}
        >
          <CheckMark checked={selected} />
        </Touchable>
      )}
      <View style={[styles.content, batchMode && styles.besideMark]}>
        <View style={styles.head}>
          <View style={styles.sign}>
            <Icon name="industry" size={14} color={colors.disabled} />
          </View>
          <Text variant="emphasis" numberOfLines={2} style={styles.shrink}>
            {name}
          </Text>
          <HeadButton
            icon="copy"
            label="复制客户名字"
            onPress={() => copyWithToast(leadName(lead), '已复制客户名字')}
          />
          <View style={styles.rest}>
            {!!lead.converted_to && (
              <Badge label="已转正式" icon="check" bg={hues.success.tint} text={hues.success.strong} />
            )}
          </View>
          <HeadButton icon="magnifying-glass" label="查询工商信息" onPress={() => onCompanySearch(lead)} />
        </View>

        <View style={styles.standing}>
          {!!contact && (
            <View style={styles.contact}>
              <Fact icon="user" text={contact} />
            </View>
          )}
          {parseTags(lead.follow_up_tag).map((tag, place) => (
            <Pill key={place} label={tag} pair={getTagColor(tag)} onPress={openTags} onLongPress={openTags} />
          ))}
          <Pill
            label={status}
            pair={getCustomerStatusColor(status)}
            onPress={() => onCustomerStatusChange(lead)}
          />
          <Pill label={entry} pair={getEntryStatusColor(entry)} onPress={() => onEntryStatusChange(lead)} />
        </View>

        {!!lead.phone && (
          <Link
            icon="phone"
            tone="success"
            text={lead.phone}
            isOff={batchMode}
            onPress={() => onCall(lead)}
          />
        )}
        {!!usage && <Fact small icon="bolt" text={usage} />}
        {!!lead.address && (
          <Link
            icon="location-dot"
            tone="primary"
            text={lead.address}
            isOff={batchMode}
            onPress={() => onAddressPress(lead)}
          />
        )}
        <View style={styles.facts}>
          {!!lead.power_station && <Fact small icon="building" text={lead.power_station} />}
          {!!lead.industry_type && <Fact small icon="industry" text={lead.industry_type} />}
          <Fact small icon="coins" text={cardPrice(lead) || '-'} />
        </View>

        {!!lastFollowup?.date && (
          <View style={styles.last}>
            <Fact
              small
              icon="clock"
              text={`最后跟进：${lastFollowup.date}`}
              color={hues.primary.strong}
              iconColor={hues.primary.bright}
            />
            {!!lastFollowup.note && (
              <Text variant="small" color={colors.textSecondary} numberOfLines={2}>
                {lastFollowup.note}
              </Text>
            )}
          </View>
        )}
        {!!note && <Fact small icon="note-sticky" text={`备注　${note}`} />}

        <View style={styles.foot}>
          <FootButton icon="tag" tone="purple" label="状态" onPress={() => onEntryStatusChange(lead)} />
          <FootButton icon="tags" tone="primary" label="跟进标签" onPress={openTags} />
          <FootButton icon="note-sticky" tone="warning" label="备注" onPress={() => onQuickNote(lead)} />
        </View>
      </View>
      {isSaving && (
        <View style={styles.saving} role="status">
          <ActivityIndicator size={12} color={colors.onStrong} />
          <Text variant="caption" color={colors.onStrong}>
            保存中
          </Text>
        </View>
      )}
    </ListCard>
  );
});

type Pressed = { label: string; onPress: () => unknown };

function HeadButton({ icon, label, onPress }: Pressed & { icon: IconName }) {
  return (
    <Touchable onPress={onPress} aria-label={label} style={styles.headButton}>
      <Icon name={icon} size={14} color={hues.primary.strong} />
    </Touchable>
  );
}

function Pill({
  label,
  pair,
  onPress,
  onLongPress,
}: Pressed & { pair: ColorPair; onLongPress?: () => void }) {
  return (
    <Touchable
      onPress={onPress}
      onLongPress={onLongPress}
      hitSlop={PILL_REACH}
      style={[
        styles.pill,
        {
          backgroundColor: pair.bg,
          borderColor: `${pair.text.startsWith('#') ? pair.text : hues.neutral.strong}33`,
        },
      ]}
    >
      <Text variant="badge" color={pair.text} numberOfLines={1}>
        {label}
      </Text>
    </Touchable>
  );
}

type LinkProps = { icon: IconName; tone: Tone; text: string; isOff: boolean; onPress: () => unknown };

function Link({ icon, tone, text, isOff, onPress }: LinkProps) {
  const { strong, bright } = hues[isOff ? 'neutral' : tone];
  return (
    <Touchable role="link" aria-label={text} disabled={isOff} onPress={onPress} style={styles.link}>
      <Fact icon={icon} text={text} color={strong} iconColor={bright} />
    </Touchable>
  );
}

function FootButton({ icon, tone, label, onPress }: Pressed & { icon: IconName; tone: Tone }) {
  return (
    <Touchable onPress={onPress} aria-label={label} style={styles.footButton}>
      <Icon name={icon} size={13} color={hues[tone].strong} />
      <Text variant="badge" color={hues[tone].strong} numberOfLines={1}>
        {label}
      </Text>
    </Touchable>
  );
}

const PILL_REACH = { top: space.s, bottom: space.s };
const LINE = 22;
/** How far a button's touch area extends beyond its line of text, without taking up space. */
const REACH = (MIN_TOUCH_SIZE - LINE) / 2;

const styles = StyleSheet.create({
  mark: {
    position: 'absolute',
    zIndex: 1,
    top: 0,
    bottom: 0,
    left: 0,
    padding: space.m,
    paddingTop: space.l,
  },
  content: { gap: space.s },
  besideMark: { marginLeft: space.xxl },
  head: { flexDirection: 'row', alignItems: 'flex-start', marginRight: -space.m },
  sign: { height: LINE, justifyContent: 'center', marginRight: 6 },
  shrink: { flexShrink: 1 },
  rest: { flexGrow: 1 },
  headButton: {
    width: MIN_TOUCH_SIZE - space.xs,
    height: MIN_TOUCH_SIZE,
    marginVertical: -REACH,
    alignItems: 'center',
    justifyContent: 'center',
  },
  standing: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 6 },
  contact: { flexGrow: 1, maxWidth: '100%' },
  pill: {
    maxWidth: '100%',
    paddingHorizontal: space.s,
    paddingVertical: 2,
    borderWidth: 1,
    borderRadius: radius.badge,
  },
  link: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    paddingVertical: space.s,
    marginVertical: -space.xs - 2,
  },
  facts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.l, rowGap: space.xs },
  last: { gap: 2, padding: space.s, backgroundColor: hues.primary.tint, borderRadius: radius.badge },
  foot: {
    flexDirection: 'row',
    marginTop: space.xs,
    marginBottom: -space.l,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
  footButton: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minHeight: MIN_TOUCH_SIZE,
  },
  saving: {
    position: 'absolute',
    top: 0,
    right: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.s,
    backgroundColor: hues.primary.strong,
    borderBottomLeftRadius: radius.badge,
    pointerEvents: 'none',
  },
});
