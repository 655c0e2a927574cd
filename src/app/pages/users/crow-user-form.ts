import { FormControl, FormGroup, Validators, type ValidatorFn } from '@angular/forms';
import type { TextKey } from '#core/texts/translate.service';
import { ValidationPatterns } from '#ui/fields/validation-patterns';
import type { CrowPanelUser, CrowUserFields } from './crow-users.ts';

const text = (...validators: ValidatorFn[]) => new FormControl('', { nonNullable: true, validators });
const box = () => new FormControl(false, { nonNullable: true });
const code = () => text(Validators.pattern(/^\d{4,8}$/));

interface Box {
  name: string;
  text: TextKey;
  number?: string;
}
export const GROUPS: readonly { name: string; heading: TextKey; boxes: readonly Box[] }[] = [
  {
    name: 'optionsGroup',
    heading: 'USER_OPTIONS',
    boxes: [
      { name: 'arm', text: 'ARM' },
      { name: 'disarm', text: 'DISARM' },
      { name: 'stay', text: 'STAY' },
      { name: 'disarm_stay', text: 'DISARM_STAY' },
    ],
  },
  { name: 'areaGroup', heading: 'SELECT_AREAS', boxes: [1, 2, 3, 4].map(number => ({ name: `area${number}`, text: 'AREA', number: ` #${number}` })) },
  {
    name: 'permissionGroup',
    heading: 'USER_PERM',
    boxes: [
      { name: 'changeOwn', text: 'CAN_CHANGE_HIS_CODE_AND_PHONE' },
      { name: 'changeAll', text: 'CAN_CHANGE_ALL_CODES_AND_PHONES' },
    ],
  },
];

/** What people see and change of a Crow panel's user. */
export class CrowUserForm extends FormGroup<ReturnType<typeof controls>> {
  constructor() {
    super(controls());
  }

  show(user: CrowPanelUser): void {
    const has = (area: number) => !!user.areas?.includes(area);
    this.patchValue({
      ...textsOf(user),
      optionsGroup: { disarm: !!user.disarm, stay: !!user.stay, arm: !!user.arm, disarm_stay: !!user.disarm_stay },
      areaGroup: { area1: has(0), area2: has(1), area3: has(2), area4: has(3) },
      permissionGroup: { changeOwn: !!user.can_edit_himself, changeAll: !!user.can_edit_all_users },
    });
  }

  /** Only a ticked right is granted. An emptied text isn't sent: the panel can't clear it. */
  fields(user?: CrowPanelUser): CrowUserFields {
    const { userName, pendant_id, userPhone, userCode, optionsGroup, permissionGroup, areaGroup } = this.getRawValue();
    const ticked = Object.values(areaGroup).flatMap((isTicked, area) => (isTicked ? area : []));
    const withoutBox = user?.areas?.filter(area => area > 3) ?? []; // larger panels have more areas than the form has boxes
    return {
      ...(userName && { name: userName }),
      ...(pendant_id && { pendant_id }),
      ...(userPhone && { phone_number: userPhone }),
      ...(userCode && { user_code: userCode }),
      ...optionsGroup,
      can_edit_himself: permissionGroup.changeOwn,
      can_edit_all_users: permissionGroup.changeAll,
      areas: [...ticked, ...withoutBox],
    };
  }

  /** Brings back the texts that people have emptied, because the panel can't clear them. Answers with these. */
  restore(user: CrowPanelUser, userCode = ''): Partial<Texts> {
    const kept = Object.entries({ ...textsOf(user), userCode }).filter(([name, value]) => value && !this.controls[name as keyof Texts].value);
    const emptied = Object.fromEntries(kept) as Partial<Texts>;
    this.patchValue(emptied);
    return emptied;
  }
}

const controls = () => ({
  email: text(Validators.required, Validators.pattern(ValidationPatterns.email)),
  userName: text(Validators.maxLength(20)),
  userCode: code(),
  pendant_id: text(Validators.pattern(ValidationPatterns.userCode)),
  userPhone: text(Validators.pattern(ValidationPatterns.phone)),
  optionsGroup: new FormGroup({ disarm: box(), stay: box(), arm: box(), disarm_stay: box() }),
  areaGroup: new FormGroup({ area1: box(), area2: box(), area3: box(), area4: box() }),
  permissionGroup: new FormGroup({ changeOwn: box(), changeAll: box() }),
  ownUserCode: code(),
});

export type Texts = Record<'userName' | 'pendant_id' | 'userPhone' | 'userCode', string>;
const textsOf = ({ name, pendant_id, phone_number }: CrowPanelUser) => ({
  userName: name ?? '',
  pendant_id: String(pendant_id ?? ''),
  userPhone: phone_number ?? '',
});
