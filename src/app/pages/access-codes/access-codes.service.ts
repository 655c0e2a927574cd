import { Injectable, inject } from '@angular/core';
import { carryOutOnce } from '#core/carry-out-once';
import { mentions } from '#core/failure-text';
import { valueOf } from '#core/load';
import { LoggerService } from '#core/logger.service';
import { TranslatePipe } from '#core/translate.pipe';
import { UtilsService } from '#core/utils.service';
import { accessCodeRecord } from '#panel/hub-changes';
import { AjaxAccessCode, AjaxGroups, Listed } from '#panel/hub-records';
import { loadOfHub } from '#panel/load-of-hub';
import { OpenHub } from '#panel/open-hub';
import { tail } from '#sdk/address';
import { freeNumber } from './free-number.ts';

/** Somebody else has this code, or the same person has it for another purpose. */
export const isTaken = (error: unknown): boolean => mentions(error, 'NOT UNIQUE');

/** The access codes of a page and of the modals above it, as the hub last reported or took them. */
@Injectable()
export class AccessCodes {
  private readonly hub = inject(OpenHub);
  private readonly logger = inject(LoggerService);
  private readonly tp = inject(TranslatePipe);
  private readonly utils = inject(UtilsService);

  readonly codes = loadOfHub(() => this.read());
  readonly groups = loadOfHub(() => this.hub.read(tail`groups`, AjaxGroups));

  async change(id: string, edit: (code: AjaxAccessCode) => AjaxAccessCode): Promise<void> {
    const changed = await this.hub.change(accessCodeRecord(id), edit).catch(error => {
      if (valueOf(this.codes)?.some(code => code.id === id)) throw error;
    });
    if (!changed) return; // it was deleted meanwhile
    this.codes.update(codes => this.sorted(codes.map(code => (code.id === id ? changed : code))));
    this.logger.showToast(this.tp.transform('UPDATED_SUCC'), 1500);
  }

  async delete(id: string): Promise<void> {
    await carryOutOnce()(
      () => this.hub.order('deleteAccessCode', { accessCodeId: id }),
      async () => !(await this.hub.read(tail`accessCodes`, Listed)).some(code => code.id === id),
    );
    this.codes.update(codes => codes.filter(code => code.id !== id));
  }

  /** For one form: it knows the codes that were there before its first try. False when the hub has no number left. */
  adding(): (name: string, password: string) => Promise<boolean> {
    const carryOut = carryOutOnce();
    let before: ReadonlySet<string> | undefined;
    return async (name, password) => {
      const { found, failure } = await this.read();
      if (failure) throw failure; // its number may be any
      before ??= new Set(found.map(({ id }) => id));
      const index = freeNumber(found.map(code => code.index));
      if (!index) return false;
      await carryOut(
        () => this.hub.order('createAccessCode', { name, password, duressPassword: null, index }),
        async () => (await this.read()).found.some(code => code.name === name && !before!.has(code.id)),
      );
      return true;
    };
  }

  private async read() {
    return (await this.hub.list(tail`accessCodes`, AjaxAccessCode)).map(codes => this.sorted(codes));
  }

  private readonly sorted = (codes: AjaxAccessCode[]) => this.utils.sortResultsByAnyNumber(codes, 'index', true);
}
