import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { makePhoneCall } from '@/core/navigation/phoneCall';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import type { LastFollowup } from '@/records/activity/followupSnapshot';
import { resolvePhotoUri } from '@/records/photos';
import {
  Badge,
  BottomSheet,
  Button,
  colors,
  hues,
  Picture,
  PlainViewer,
  radius,
  space,
  Text,
  Touchable,
} from '@/ui';

import { formatDistance } from '../../distances';
import { phoneOf, signNameOf } from '../../fields';
import type { MapPosition } from '../../geocoding';
import { openAmapNavigation } from '../../mapLinks';
import { LockNote } from '../../scope/LockNote';
import { FilterGroup as Group } from '../../scope/ScopeControls';
import { metresTo } from '../filters/conditions';
import { idOf, isDraftRow, isRestrictedRow, type MapCustomer } from '../rows/pickers';
import { cardFacts } from './cardFacts';
import { canFollowCustomer, type MapUser, showsLockNote } from './rights';

interface CustomerMapCardProps {
  row: MapCustomer;
  followup: LastFollowup | undefined;
  user: MapUser;
  location: MapPosition | null;
  onClose: () => void;
}

/** Bottom sheet for the customer whose marker was tapped. It stays open under the screens that it opens. */
export function CustomerMapCard({ row, followup, user, location, onClose }: CustomerMapCardProps) {
  const facts = cardFacts(row, followup, user);
  return (
    <BottomSheet
      title={facts.name}
      stripe={facts.color}
      right={
        <View style={styles.status}>
          <Badge label={facts.status} bg={facts.color} text={colors.onStrong} />
        </View>
      }
      maxHeight={0.8}
      onClose={onClose}
      footer={
        <View style={styles.footer}>
          {canFollowCustomer(row, user) && <Actions row={row} />}
          {showsLockNote(row, user) && <LockNote text="其他小组客户仅可查看信息" />}
        </View>
      }
    >
      <View>
        <Fact label="归属人" value={facts.owner} />
        <Fact label="所属小组" value={facts.group} />
      </View>
      <View style={styles.row}>
        {facts.businessType !== '' && <Badge label={facts.businessType} icon="store" />}
        {location && (
          <Badge
            label={`距您 ${formatDistance(metresTo(row, location))}`}
            icon="location-dot"
            bg={hues.primary.tint}
            text={hues.primary.strong}
          />
        )}
      </View>
      {facts.photos.length > 0 && <Photos photos={facts.photos} />}
      <Group title="地址">
        <Fact label="详细地址" value={facts.address} />
        <Fact label="合同到期" value={facts.contractEnd} color={hues.warning.strong} />
      </Group>
      <Group title="业务信息">
        <Fact label="备注" value={facts.note} lines={3} />
        <Fact label="创建日期" value={facts.created} />
        <Fact label="最后拜访日期" value={facts.lastVisit} />
        <Fact
          label="下次跟进"
          value={facts.next.text}
          color={facts.next.isUrgent ? hues.danger.strong : undefined}
        />
        <Fact label="所属路线" value={facts.routeName} />
      </Group>
    </BottomSheet>
  );
}

function Fact({
  label,
  value,
  color,
  lines,
}: {
  label: string;
  value: string;
  color?: string;
  lines?: number;
}) {
  if (value === '') return null;
  return (
    <View style={styles.fact}>
      <Text variant="small" color={colors.textMuted} style={styles.label}>
        {label}
      </Text>
      <Text color={color} numberOfLines={lines} style={styles.grow}>
        {value}
      </Text>
    </View>
  );
}

const THUMBNAILS = 4;

function Photos({ photos }: { photos: readonly string[] }) {
  const [shown, setShown] = useState<string | null>(null);
  return (
    <Group title="现场图片">
      <View style={styles.row}>
        {photos.slice(0, THUMBNAILS).map((photo, index) => (
          <Touchable key={index} aria-label={`现场图片${index + 1}`} onPress={() => setShown(photo)}>
            <Picture uri={resolvePhotoUri(photo)} style={styles.tile} />
          </Touchable>
        ))}
        {photos.length > THUMBNAILS && (
          <View style={[styles.tile, styles.more]}>
            <Text variant="emphasis" color={colors.textSecondary}>{`+${photos.length - THUMBNAILS}`}</Text>
          </View>
        )}
      </View>
      {shown !== null && <PlainViewer uri={resolvePhotoUri(shown)} onClose={() => setShown(null)} />}
    </Group>
  );
}

function Actions({ row }: { row: MapCustomer }) {
  const router = useSafeRouter();
  const isDraft = isDraftRow(row);
  const [id, phone] = [idOf(row), phoneOf(row)];
  const handleCall = () => makePhoneCall(phone);
  const handleNavigate = () =>
    openAmapNavigation({ lat: row.latitude, lng: row.longitude, name: signNameOf(row) || '客户' });
  const openDetail = () =>
    isDraft
      ? router.push('/customer-create', { editId: id })
      : router.push('/customer-detail', { id, fromMap: '1', restricted: isRestrictedRow(row) ? '1' : '0' });
  return (
    <>
      <View style={styles.row}>
        <Button label="拨打电话" icon="phone" kind="soft" grow disabled={!phone} onPress={handleCall} />
        <Button
          label="导航前往"
          icon="diamond-turn-right"
          kind="soft"
          tone="success"
          grow
          onPress={handleNavigate}
        />
      </View>
      <View style={styles.row}>
        <Button label="查看详情" kind="outline" grow onPress={openDetail} />
        {!isDraft && (
          <Button
            label="添加拜访"
            icon="plus"
            grow
            onPress={() => router.push('/customer-followup', { id })}
          />
        )}
      </View>
    </>
  );
}

/** Five tiles fit side by side on the narrowest phone. */
const TILE = 58;

const styles = StyleSheet.create({
  status: { marginLeft: space.s },
  row: { flexDirection: 'row', gap: space.s },
  fact: { flexDirection: 'row', alignItems: 'baseline', gap: space.s },
  label: { minWidth: 84 },
  grow: { flex: 1 },
  tile: { width: TILE, height: TILE, borderRadius: radius.badge },
  more: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.page },
  footer: {
    gap: space.s,
    paddingHorizontal: space.l,
    paddingVertical: space.m,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
});
