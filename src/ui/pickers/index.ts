export { ActionRow } from './ActionRow';
export * from './ActionSheet';
export * from './BottomSheetDatePicker';
export * from './CustomDropdown';
export type { DropdownOption } from './dropdownRules';
export * from './DropdownTrigger';
export * from './OptionRow';
export * from './PickerField';
