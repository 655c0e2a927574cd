import { Injectable, inject } from '@angular/core';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { makeOnce } from '#core/changing/make-once';
import { valueOf } from '#core/reading/load';
import { LoggerService } from '#core/screen/logger.service';
import { mentions } from '#core/texts/failure-text';
import { UtilsService } from '#core/texts/utils.service';
import { tail } from '#sdk/address';
import { accessCodeRecord } from '#panel/hub/hub-changes';
import { AjaxAccessCode, AjaxGroups } from '#panel/hub/hub-records';
import { loadOfHub } from '#panel/hub/load-of-hub';
import { OpenHub } from '#panel/hub/open-hub';
import { freeNumber } from './free-number.ts';

/** Somebody else has this code, or the same person has it for another purpose. */
export const isTaken = (error: unknown): boolean => mentions(error, 'NOT UNIQUE');

interface NewCode {
  name: string;
  password: string;
}

/** The access codes of a page and of the modals above it, as the hub last reported or took them. */
@Injectable()
export class AccessCodes {
  private readonly hub = inject(OpenHub);
  private readonly logger = inject(LoggerService);
  private readonly utils = inject(UtilsService);

  readonly codes = loadOfHub(() => this.read());
  readonly groups = loadOfHub(() => this.hub.read(tail`groups`, AjaxGroups));

  async change(id: string, edit: (code: AjaxAccessCode) => AjaxAccessCode): Promise<void> {
    const changed = await this.hub.change(accessCodeRecord(id), edit).catch(error => {
      if (valueOf(this.codes)?.some(code => code.id === id)) throw error;
    });
    if (!changed) return; // it was deleted here meanwhile
    this.codes.update(codes => this.sorted(codes.map(code => (code.id === id ? changed : code))));
    this.logger.say('UPDATED_SUCC', 1500);
  }

  async delete(id: string): Promise<void> {
    await carryOutOnce()(
      () => this.hub.order('deleteAccessCode', { accessCodeId: id }),
      async () => !(await this.isThere(id)),
    );
    this.forget(id);
  }

  /** Whether the hub still lists the code. */
  async isThere(id: string): Promise<boolean> {
    return this.hub.has(tail`accessCodes`, id);
  }

  forget(id: string): void {
    this.codes.update(codes => codes.filter(code => code.id !== id));
  }

  /** A function for one form, which adds its code. It answers false when the hub has no number left. */
  adding() {
    let numbers: number[] = [];
    return makeOnce({
      list: async () => {
        const { found, failure } = await this.read();
        if (failure) throw failure; // a code that couldn't be read may have any number
        numbers = found.map(({ index }) => index);
        return found;
      },
      make: async ({ name, password }: NewCode) => {
        const index = freeNumber(numbers);
        if (index) await this.hub.order('createAccessCode', { name, password, duressPassword: null, index });
        return !!index;
      },
      isFrom: (code, tried) => code.name === tried.name,
      bring: async ({ id }, { name, password }, tried) => {
        await this.hub.change(accessCodeRecord(id), code => ({ ...code, name }));
        // A code can't be read back, so it is set again when people have typed another one since.
        if (tried.some(one => one.password !== password)) await this.hub.order('updateAccessCodePassword', { accessCodeId: id, newPassword: password });
      },
    });
  }

  private async read() {
    return (await this.hub.list(tail`accessCodes`, AjaxAccessCode)).map(codes => this.sorted(codes));
  }

  private readonly sorted = (codes: AjaxAccessCode[]) => this.utils.sortResultsByAnyNumber(codes, 'index', true);
}
