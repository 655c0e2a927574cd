import { Component, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { Modals, ownModal } from '#core/screen/modals';
import { Overlays } from '#core/screen/overlays';
import { requiredText } from '#ui/fields/required-text';
import { appear, click, find, frame, settle, told, type } from '#testing/page';
import { ModalFrameComponent } from './modal-frame.component.ts';

const save = vi.fn();

@Component({
  selector: 'app-name',
  template: `
    <app-modal-frame heading="Hall" [formGroup]="form" [save]="save">
      <ion-input formControlName="name" label="Name" errorText="Missing" />
    </app-modal-frame>
  `,
  imports: [IonInput, ModalFrameComponent, ReactiveFormsModule],
})
class NamePage {
  readonly own = ownModal<string>();
  readonly name = input.required<string>();
  protected readonly form = new FormGroup({ name: requiredText() });
  protected readonly save = async () => this.own.close(await save(this.form.getRawValue().name));
}

let modals: Modals;
let modal: HTMLElement;
let answer: Promise<string | undefined>;

beforeEach(async () => {
  save.mockReset().mockImplementation(async (name: string) => name);
  TestBed.configureTestingModule({ providers: frame() });
  modals = TestBed.inject(Modals);
  answer = modals.open(NamePage, { name: 'Hall' });
  modal = await appear(document.body, 'ion-modal', 'Name');
  await settle();
});
const isOpen = () => !!document.querySelector('ion-modal.show-modal');
const back = async () => {
  await TestBed.runInInjectionContext(() => new Overlays()).closeTopModal();
  await settle();
};

it('answers with what was saved; a second tap sends nothing', async () => {
  await type(modal, 'ion-input', 'Kitchen');
  let finish!: (name: string) => void;
  save.mockReturnValue(new Promise(resolve => (finish = resolve)));
  const button = find(modal, 'app-busy-button ion-button');
  button.click();
  await vi.waitFor(() => expect(save).toHaveBeenCalled(), { timeout: 10_000 });
  button.click();
  finish('Kitchen');
  expect(await answer).toBe('Kitchen');
  expect(save.mock.calls).toEqual([['Kitchen']]);
});

describe('closed while it saves', () => {
  let end: { resolve: (name: string) => void; reject: (error: Error) => void };
  const leave = async (name: string) => {
    await type(modal, 'ion-input', name);
    save.mockReturnValueOnce(new Promise((resolve, reject) => (end = { resolve, reject })));
    find(modal, 'app-busy-button ion-button').click();
    (await appear(modal, 'ion-button', 'Close')).click();
    await vi.waitFor(() => expect(isOpen()).toBe(false), { timeout: 10_000 });
    expect(told().questions).toEqual([]);
  };

  it('gives the answer to who opened it', async () => {
    await leave('Kitchen');
    end.resolve('Kitchen');
    expect(await answer).toBe('Kitchen');
  });

  it('says what a failure is about, and saves what is typed then after it', async () => {
    await leave('Kitchen');
    const first = end;
    const again = modals.open(NamePage, { name: 'Hall' });
    modal = await appear(document.body, 'ion-modal', 'Name');
    const field = find(modal, 'ion-input input') as HTMLInputElement;
    field.value = 'Bath';
    field.dispatchEvent(new Event('input', { bubbles: true }));
    find(modal, 'app-busy-button ion-button').click();
    await appear(modal, 'ion-button', 'Close');
    expect(save.mock.calls).toEqual([['Kitchen']]);
    first.reject(new Error('Refused'));
    expect([await answer, await again]).toEqual([undefined, 'Bath']);
    expect(told().toasts).toEqual(['Hall: Something went wrong']);
  });
});

it('keeps what was typed after a refusal, and says what is missing', async () => {
  await click(modal, 'app-busy-button ion-button');
  expect(save).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(find(modal, 'ion-input').className).toContain('ion-touched'), { timeout: 10_000 });
  await type(modal, 'ion-input', 'Kitchen');
  save.mockRejectedValueOnce(new Error('Refused'));
  await click(modal, 'app-busy-button ion-button');
  expect(told().toasts).toEqual(['Something went wrong']);
  expect(isOpen()).toBe(true);
  await click(modal, 'app-busy-button ion-button');
  expect(await answer).toBe('Kitchen');
});

it('asks before something typed is lost, but neither for "Cancel" nor when the session ends', async () => {
  await type(modal, 'ion-input', 'Kitchen');
  told().answers.push(false, false);
  await back();
  await click(modal, 'ion-buttons ion-button');
  expect(told().questions).toHaveLength(2);
  expect(isOpen()).toBe(true);
  await click(modal, 'ion-button', 'Cancel');
  expect(await answer).toBeUndefined();

  const again = modals.open(NamePage, { name: 'Hall' });
  modal = await appear(document.body, 'ion-modal', 'Name');
  await type(modal, 'ion-input', 'Bath');
  await TestBed.runInInjectionContext(() => new Overlays()).closeModal();
  expect(await again).toBeUndefined();
  expect(told().questions).toHaveLength(2);
});
