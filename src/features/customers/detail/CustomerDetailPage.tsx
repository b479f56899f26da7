import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useOnFocus } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { opensOnlyInForm } from '@/records/customers';
import { isSynced } from '@/records/reminders';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  Banner,
  BusyCover,
  type ButtonProps,
  colors,
  EmptyState,
  Loading,
  radius,
  SaveBar,
  Screen,
  ScreenHeader,
  space,
  useAlert,
} from '@/ui';

import { isUnderContract } from '../form/customerFormState';
import { handlePhotoLongPress } from '../photoChoice';
import { CalendarCard } from './CalendarCard';
import { CustomerDetail, type DetailParams } from './CustomerDetail';
import { ContactCard, IdentityCard, LegalPersonCard, RecordCard, SigningCard } from './CustomerSections';
import { DetailPreview } from './DetailPreview';
import { FilesCard, type PreviewedFile } from './FilesCard';
import { SitePhotosSection } from './SitePhotosSection';
import { useDetailActions } from './useDetailActions';
import { VisitHistory } from './VisitHistory';

/** Page of a saved customer, with its visits, photos and files. */
export function CustomerDetailPage() {
  const params = useSafeSearchParams<DetailParams>();
  return <DetailOfCustomer key={JSON.stringify(params)} params={params} />;
}

function DetailOfCustomer({ params }: { params: Partial<DetailParams> }) {
  const alert = useAlert();
  const router = useSafeRouter();
  const back = useNetBack('/');
  const [detail] = useState(() => new CustomerDetail(params, alert));
  const state = useWatched(detail);
  const { customer, visits, operators } = state;
  const actions = useDetailActions(customer, customer?.id ?? params.id);
  const [previewed, setPreviewed] = useState<PreviewedFile | null>(null);

  const open = async () => {
    if (await opensOnlyInForm(params.id ?? '')) router.replace('/customer-create', { editId: params.id });
    else await detail.load();
  };
  useOnFocus(() => void open());
  useOnDataOutdated(detail.load);

  const isRestricted = String(params.restricted) === '1';
  const hasContract = isUnderContract(customer?.status ?? '');

  const history = (
    <VisitHistory
      visits={visits}
      areRead={state.areVisitsRead}
      isLoading={state.areVisitsLoading}
      hasNotes={customer?.notes != null}
      onRetry={customer ? detail.loadVisits : detail.load}
      operators={operators}
      onAdd={() => actions.handleVisit()}
      onOpen={({ id: visitId }) => actions.handleVisit({ visitId })}
      onEdit={({ id: visitId }) => actions.handleVisit({ visitId, mode: 'edit' })}
      onDelete={detail.deleteVisit}
    />
  );

  return (
    <Screen>
      <ScreenHeader title="客户详情" onBack={back} />
      <View style={styles.fill}>
        <ScrollView contentContainerStyle={styles.content}>
          {customer && (
            <>
              {!state.isReached && <StaleDataBanner inset onRetry={detail.load} busy={state.isLoading} />}
              <IdentityCard customer={customer} actions={actions} />
              {customer.refused && (
                <View style={styles.banner}>
                  <Banner tone="danger" text={`未能上传：${customer.refused}\n请到设置中查看待同步明细`} />
                </View>
              )}
              {isRestricted && (
                <View style={styles.banner}>
                  <Banner icon="lock" tone="warning" text="该客户不在你的可见范围" />
                </View>
              )}
              <ContactCard customer={customer} actions={actions} isRestricted={isRestricted} />
              <SitePhotosSection
                photos={state.photos}
                onAdd={detail.handleAddSitePhoto}
                onOpen={({ uri, caption }) => setPreviewed({ uri, type: 'image', name: caption })}
                onHold={(photo) =>
                  handlePhotoLongPress(
                    photo.uri,
                    () => void detail.handleDeleteSitePhoto(photo),
                    !isRestricted,
                  )
                }
              />
              {hasContract && <LegalPersonCard customer={customer} />}
              {hasContract && <SigningCard customer={customer} actions={actions} />}
              {customer.follow_up_date && customer.follow_up_time && (
                <CalendarCard
                  date={customer.follow_up_date}
                  time={customer.follow_up_time}
                  isSynced={isSynced(state.calendar, customer.id)}
                  onSync={detail.handleSyncCalendar}
                  onRemove={detail.handleDeleteCalendarEvent}
                />
              )}
              <FilesCard
                bills={state.bills}
                contracts={state.contracts}
                onAdd={detail.addFile}
                onOpen={setPreviewed}
              />
              {history}
              <RecordCard
                customer={customer}
                visits={(state.areVisitsRead && visits) || []}
                operators={operators}
              />
            </>
          )}
          {!customer &&
            !state.isLoading &&
            (state.isReached ? (
              <EmptyState
                icon="building"
                title="客户不存在"
                action={{ label: '重新加载', onPress: detail.load }}
              />
            ) : visits?.length ? (
              history
            ) : (
              <LoadFailure onRetry={detail.load} />
            ))}
        </ScrollView>
        {/* Covers the page instead of replacing it, which would lose the scroll position. */}
        {state.isLoading && (
          <View style={styles.cover}>
            <Loading />
          </View>
        )}
      </View>
      {customer && (
        <SaveBar
          buttons={[
            ...(isRestricted ? [] : [visitButton(() => actions.handleVisit())]),
            { label: '编辑', icon: 'pen', kind: 'outline', onPress: actions.handleEdit },
          ]}
        />
      )}
      {previewed && (
        <DetailPreview
          file={previewed}
          mayShare={!isRestricted}
          onShare={detail.handleShareFile}
          onClose={() => setPreviewed(null)}
        />
      )}
      {state.isDeleting && <BusyCover text="正在删除..." />}
    </Screen>
  );
}

const visitButton = (onPress: () => void): ButtonProps => ({
  label: '拜访',
  icon: 'person-walking',
  kind: 'filled',
  onPress,
});

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { gap: space.m, padding: space.l },
  banner: { borderRadius: radius.card, overflow: 'hidden' },
  cover: { ...StyleSheet.absoluteFill, backgroundColor: colors.page },
});
