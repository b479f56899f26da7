import { StyleSheet, View } from 'react-native';

import {
  CONTRACT_PROCESS_REQUIRED_RENEWALS,
  contractProcessOptionsFor,
  RENEWAL_STATUS_OPTIONS,
} from '@/records/vocabulary/vocabularies';
import { Button, IconButton, space, SwitchRow, TextField } from '@/ui';

import { useField, useFormFields } from '../FormContext';
import {
  accountNumber,
  chosenContractEnd,
  chosenPricingMode,
  chosenProcess,
  percentage,
  typedFlatPrice,
} from '../formRules';
import {
  FormChoice,
  type FormChoiceProps,
  FormDate,
  type FormDateProps,
  FormField,
  FormText,
  GroupHeading,
} from './formParts';

/** Contract fields of a customer who has signed, with us or with a competitor. */
export function SigningFields({ isOurs }: { isOurs: boolean }) {
  return (
    <>
      <GroupHeading>签约信息</GroupHeading>
      <FormDate name="contractDate" label="纸质版合同签约日期" placeholder="请选择纸质版合同签约日期" />
      <ContractEndField label="纸质版合同到期日期" required={!isOurs} placeholder="请选择合同到期日期" />
      <FormDate name="renewalDate" label="续约日期" required={!isOurs} placeholder="请选择续约日期" />
      {isOurs ? (
        <>
          <RenewalFields
            enterProcess={(value, form) => chosenProcess(form, value)}
            date={{ placeholder: '点击选择日期' }}
          />
          <PriceFields />
          <GreenPowerFields />
          <AccountNumbersField />
        </>
      ) : (
        <>
          <FormText name="competitorName" label="竞品公司名称" placeholder="请输入竞品公司名称" />
          <FormText
            name="competitorPrice"
            label="竞品价格（元）"
            keypad="decimal"
            placeholder="请输入竞品价格"
          />
        </>
      )}
    </>
  );
}

export function ContractEndField(props: Omit<FormDateProps, 'name'>) {
  const fields = useFormFields();
  return <FormDate {...props} name="contractExpiryDate" enter={(day) => chosenContractEnd(day, fields)} />;
}

type RenewalFieldsProps = { enterProcess?: FormChoiceProps['enter']; date: Partial<FormDateProps> };

export function RenewalFields({ enterProcess, date }: RenewalFieldsProps) {
  const renewalStatus = useField('renewalStatus');
  const process = useField('contractProcess');
  return (
    <>
      <FormChoice
        name="renewalStatus"
        label="续约状态"
        required
        options={RENEWAL_STATUS_OPTIONS}
        placeholder="请选择续约状态"
      />
      {CONTRACT_PROCESS_REQUIRED_RENEWALS.includes(renewalStatus) && (
        <>
          <FormChoice
            name="contractProcess"
            enter={enterProcess}
            label="合同流程进度"
            required
            options={contractProcessOptionsFor(renewalStatus, process)}
            placeholder="请选择合同流程进度"
          />
          <FormDate name="contractProcessDate" label="合同流程进度日期" {...date} />
        </>
      )}
    </>
  );
}

const PRICING_MODES = [
  { value: 'tou', label: '峰平谷分时电价' },
  { value: 'fixed', label: '一口价' },
];

function PriceFields() {
  const mode = useField('pricingMode');
  return (
    <>
      <GroupHeading>电价信息</GroupHeading>
      <FormChoice
        name="pricingMode"
        enter={(value, form) => chosenPricingMode(form, value)}
        label="定价模式"
        options={PRICING_MODES}
        placeholder="请选择定价模式"
      />
      {mode === 'fixed' ? (
        <FormText name="fixedPrice" label="一口价（元/度）" keypad="decimal" placeholder="请输入一口价" />
      ) : (
        <TimePriceFields
          peak={{ label: '峰段价格', placeholder: '可手动修改' }}
          flat={{ label: '平段价格', placeholder: '输入后自动计算' }}
          valley={{ label: '谷段价格', placeholder: '可手动修改' }}
          flatWidth={1.3}
        />
      )}
    </>
  );
}

type Words = { label: string; placeholder: string };

type TimePriceProps = Record<'peak' | 'flat' | 'valley', Words> & {
  /** Width relative to the other two, since its placeholder is the longest. */
  flatWidth: number;
};

/** Entering the flat price calculates the other two. */
export function TimePriceFields({ peak, flat, valley, flatWidth }: TimePriceProps) {
  return (
    <View style={styles.row}>
      <FormText name="peakPrice" {...peak} {...price} />
      <FormText
        name="flatPrice"
        enter={typedFlatPrice}
        {...flat}
        {...price}
        wrapperStyle={{ flex: flatWidth }}
      />
      <FormText name="valleyPrice" {...valley} {...price} />
    </View>
  );
}

export function GreenPowerFields() {
  const fields = useFormFields();
  const isOn = useField('needsGreenPower');
  return (
    <View style={styles.group}>
      <SwitchRow
        title="是否需要绿电"
        hint="开启后填写绿电对接百分比"
        value={isOn}
        onChange={(needsGreenPower) => fields.change({ needsGreenPower })}
      >
        <FormText
          name="greenPowerPercent"
          enter={(text) => ({ greenPowerPercent: percentage(text) })}
          label="绿电对接百分比"
          keypad="decimal"
          placeholder="35"
          unit="%"
        />
      </SwitchRow>
    </View>
  );
}

function AccountNumbersField() {
  const fields = useFormFields();
  const numbers = useField('accountNumbers');
  const change = (accountNumbers: readonly string[]) => fields.change({ accountNumbers });
  return (
    <FormField label="用电户号">
      {numbers.map((number, index) => (
        <TextField
          key={index}
          aria-label={`用电户号${index + 1}`}
          value={number}
          onChangeText={(text) =>
            change(numbers.map((other, at) => (at === index ? accountNumber(text) : other)))
          }
          keypad="integer"
          placeholder="请输入13位用电户号"
          right={
            numbers.length > 1 && (
              <IconButton
                icon="trash-can"
                label={`删除户号${index + 1}`}
                tone="danger"
                size={16}
                onPress={() => change(numbers.filter((_, other) => other !== index))}
              />
            )
          }
        />
      ))}
      <View style={styles.add}>
        <Button label="添加户号" icon="plus" kind="text" small onPress={() => change([...numbers, ''])} />
      </View>
    </FormField>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: space.s },
  third: { flex: 1 },
  group: { gap: space.s },
  add: { alignSelf: 'flex-start' },
});

const price = { keypad: 'decimal', narrow: true, wrapperStyle: styles.third } as const;
