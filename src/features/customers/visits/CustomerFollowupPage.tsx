import { useNavigation } from 'expo-router';
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackButton, useOnFocus } from '@/core/navigation/focus';
import { useNetBack, useSafeSearchParams, useSignInTakeover } from '@/core/navigation/safeRouter';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import { SIGNED_WITH_US } from '@/records/vocabulary/vocabularies';
import {
  Banner,
  BusyCover,
  EmptyState,
  hues,
  Loading,
  SaveBar,
  Screen,
  ScreenHeader,
  Section,
  space,
  SwitchRow,
  Text,
  useAlert,
} from '@/ui';

import { isUnderContract } from '../form/customerFormState';
import { FormContext, useField, useFormFields } from '../form/FormContext';
import { FormView } from '../form/FormView';
import { useInterruption } from '../form/Interruption';
import { FormText } from '../form/sections/formParts';
import { NoteField } from '../form/sections/NoteField';
import {
  CompetitorPriceSection,
  ContactSection,
  ContractSection,
  LegalPersonSection,
  PriceSection,
} from './ContractSections';
import { PlaceSection, VisitFilesSection, VisitPhotosSection } from './VisitAttachments';
import { VisitBasics } from './VisitBasics';
import type { VisitParams } from './visitForm';
import { CUSTOMER_CLOSED, VisitSession } from './VisitSession';

const TITLES = { new: '添加拜访', edit: '编辑跟进记录', view: '跟进记录' } as const;

/** Records, edits or shows a visit. Changed parameters start a new form. */
export function CustomerFollowupPage() {
  const params = useSafeSearchParams<VisitParams>();
  return <VisitPage key={JSON.stringify(params)} params={params} />;
}

function VisitPage({ params }: { params: Partial<VisitParams> }) {
  const [view] = useState(() => new FormView());
  const session = useSession(params, view);
  const state = useWatched(session);
  const [form] = useState({ fields: session.fields, view });
  const isReadOnly = session.mode === 'view';
  const { phase } = state;
  const isShown = phase === 'ready' || phase === 'closed';

  useBackButton(() => session.leave());

  return (
    <FormContext value={form}>
      <Screen>
        <ScreenHeader title={TITLES[session.mode]} onBack={() => void session.leave()} />
        {phase === 'closed' && <Banner tone="warning" text={CUSTOMER_CLOSED} />}
        {phase === 'ready' && session.mode === 'new' && !state.isRestored && (
          <Banner icon={null} text="全新拜访记录 · 内容为空，保存后新增一条，不会改动原有记录" />
        )}
        {!state.isReached && state.customer && <StaleDataBanner onRetry={session.load} />}
        <ScrollView ref={(scroller) => view.setScroller(scroller)}>
          {phase === 'loading' && <Loading text={session.mode === 'new' ? undefined : '加载拜访信息...'} />}
          {phase === 'unread' && <LoadFailure onRetry={session.load} />}
          {phase === 'missing' && (
            <EmptyState
              icon="clipboard-list"
              title="跟进记录加载失败"
              action={{ label: '重新加载', onPress: session.load }}
            />
          )}
          {isShown && (
            <View
              ref={(content) => view.setContent(content)}
              collapsable={false}
              pointerEvents={isReadOnly ? 'none' : 'auto'}
              style={styles.content}
            >
              <VisitBasics
                customer={state.customer}
                isDateLocked={session.isDateLocked}
                isReadOnly={isReadOnly}
                onStatusChange={session.chooseStatus}
              />
              <SignedSections isReadOnly={isReadOnly} />
              <VisitSections isReadOnly={isReadOnly} onLocate={session.refreshVisitLocation} />
            </View>
          )}
        </ScrollView>
        {isShown && !isReadOnly && (
          <SaveBar buttons={[{ label: '保存', busy: state.isSaving, onPress: session.handleSave }]} />
        )}
        {state.isSaving && <BusyCover text="正在保存…" hint="请勿重复点击" />}
      </Screen>
    </FormContext>
  );
}

/** Sections for customers who have signed, with us or with a competitor. */
function SignedSections({ isReadOnly }: { isReadOnly: boolean }) {
  const status = useField('status');
  if (!isUnderContract(status)) return null;
  const isOurs = status === SIGNED_WITH_US;
  return (
    <>
      <ContractSection isOurs={isOurs} />
      {isOurs && <ContactSection />}
      <LegalPersonSection isOurs={isOurs} />
      {isOurs ? <PriceSection /> : <CompetitorPriceSection />}
      <VisitFilesSection isReadOnly={isReadOnly} />
    </>
  );
}

type VisitSectionsProps = { isReadOnly: boolean; onLocate: () => Promise<void> };

function VisitSections({ isReadOnly, onLocate }: VisitSectionsProps) {
  const fields = useFormFields();
  const isOnSite = useField('visitType') === '实地拜访';
  const isOurs = useField('status') === SIGNED_WITH_US;
  const syncsCalendar = useField('syncsCalendar');
  return (
    <>
      <Section>
        <View style={styles.fields}>
          <FormText
            name="monthlyVolume"
            label="月预估用电量（万度）"
            required
            keypad="decimal"
            placeholder="请输入预估月用电量"
          />
          {!isOurs && (
            <SwitchRow
              title="同步到日历"
              hint="在下次跟进日期前提醒"
              value={syncsCalendar}
              onChange={(value) => fields.change({ syncsCalendar: value })}
            />
          )}
        </View>
      </Section>
      <Section
        title="拜访内容"
        icon="note-sticky"
        right={
          <Text variant="small" color={hues.danger.strong}>
            *必填
          </Text>
        }
      >
        <View style={styles.fields}>
          <NoteField placeholder="请输入拜访内容，如：沟通了用电需求..." templates={!isReadOnly} />
        </View>
      </Section>
      {isOnSite && <VisitPhotosSection isReadOnly={isReadOnly} />}
      {isOnSite && <PlaceSection isReadOnly={isReadOnly} onLocate={onLocate} />}
    </>
  );
}

/** First the new sections have to be drawn, then the scrolling has to end. */
const SCROLL_AFTER_MS = 260;
const FOCUS_AFTER_MS = 350;

/** Scrolls to the name of the legal person and focuses it. */
export function scrollToLegalPerson(view: FormView): void {
  setTimeout(() => {
    view.reveal('legalPersonName');
    setTimeout(() => view.focus('legalPersonName'), FOCUS_AFTER_MS);
  }, SCROLL_AFTER_MS);
}

function useSession(params: Partial<VisitParams>, view: FormView): VisitSession {
  const alert = useAlert();
  const navigation = useNavigation();
  const back = useNetBack('/');
  const [session] = useState(
    () =>
      new VisitSession(params, {
        alert,
        back,
        isShown: () => navigation.isFocused(),
        reveal: (field) => view.reveal(field),
        scrollToLegalPerson: () => scrollToLegalPerson(view),
      }),
  );
  useOnFocus(() => void session.load());
  useOnDataOutdated(session.load);
  useSignInTakeover(() => void session.interrupt());
  useInterruption(session);
  return session;
}

/** Free space at the end, so that the last fields can be scrolled above the keyboard. */
const ROOM_BELOW = 400;

const styles = StyleSheet.create({
  content: { gap: space.m, padding: space.l, paddingBottom: ROOM_BELOW },
  fields: { gap: space.l, paddingVertical: space.s },
});
