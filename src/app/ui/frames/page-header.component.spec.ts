import { DestroyRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Unsaved } from '#core/changing/unsaved';
import { Navigation } from '#core/screen/navigation';
import { click, enterPage, told } from '#testing/page';
import { PageHeaderComponent } from './page-header.component.ts';

it('leads to the own profile, but not past something typed', async () => {
  const toRoot = vi.fn(async () => true);
  const header = await enterPage(PageHeaderComponent, { providers: [{ provide: Navigation, useValue: { toRoot } }], inputs: { title: 'Users' } });
  let isTyped = true;
  TestBed.inject(Unsaved).watch(() => isTyped, TestBed.inject(DestroyRef));
  told().answers.push(false);
  await click(header, 'button');
  expect(told().questions[0]).toContain('Leave without saving?');
  expect(toRoot).not.toHaveBeenCalled();
  isTyped = false;
  await click(header, 'button');
  expect(toRoot.mock.calls).toEqual([['/start-profile', { fromRoute: '/' }]]);
});
