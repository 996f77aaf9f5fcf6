/*
 * Opens verification to signed-in people: status, upload, apply and withdraw. Pictures are
 * uploaded first, one by one, and each gives a fileID that the application then names. The schemas
 * here check the shape of a form, while ownership of files, limits and states are checked in the
 * functions that the handlers call.
 */
import { copyFile, mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { newID } from '@platform/server/account/secrets';
import type { Budget } from '@platform/server/http/budgets';
import type { Endpoints } from '@platform/server/http/endpoints';
import { badRequest } from '@platform/server/http/refusal';
import { orgNameField } from '@platform/server/names';
import { pictureTypeOf } from '@platform/server/objects/objectStore';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import {
  CONTACT_PHONE,
  CREDIT_CODE,
  VERIFICATION_FIELD_LIMITS as LIMITS,
  ORG_TYPES,
  usesCreditCode,
} from '@/auth/verification/verificationForm';
import { DAY_MS } from '@/base/durations';
import { codePointCount } from '@/format/graphemes';
import { applyForVerification, verificationFile, verificationStatus, withdrawApplication } from './verification';

const UPLOAD_LIMIT = { maxBytes: 5 * 1024 * 1024, tooLarge: 1702 };
const UPLOADS: Budget = [
  [20, 60_000, 20005],
  [60, DAY_MS, 20005],
];
const FILE_TYPES = ['image/jpeg', 'image/png', 'image/webp'];

/**
 * Trimming comes before the length check, so a text of spaces only is refused. Length is counted
 * in code points, so an emoji of two UTF-16 units counts as one.
 */
const words = (max: number) =>
  z
    .string()
    .trim()
    .min(1)
    .refine((text) => codePointCount(text) <= max);

/**
 * The two rules at the end join fields: the code must match CREDIT_CODE only for types that use
 * one, and a company must bring a letter, which the others may leave out.
 */
const applicationBody = z
  .object({
    orgType: z.enum(ORG_TYPES),
    orgName: orgNameField,
    creditCode: words(LIMITS.regNumber),
    legalName: words(LIMITS.legalName),
    contactName: words(LIMITS.contactName),
    contactPhone: z.string().regex(CONTACT_PHONE),
    licenseFileID: z.string().min(1).max(64),
    letterFileID: z.string().min(1).max(64).optional(),
    note: z
      .string()
      .trim()
      .refine((text) => codePointCount(text) <= LIMITS.note),
  })
  .refine(({ orgType, creditCode }) => !usesCreditCode(orgType) || CREDIT_CODE.test(creditCode))
  .refine(({ orgType, letterFileID }) => orgType !== 'company' || letterFileID !== undefined);

export function addVerificationEndpoints(platform: Platform, { user, upload }: Endpoints) {
  const { db } = platform;

  user('/verification/status', z.object({}), (_, { userID }) => verificationStatus(platform, userID));

  upload(
    '/verification/upload',
    UPLOAD_LIMIT,
    async ({ file, fields: { kind = '' } }, { userID }) => {
      // The type is taken from the file itself, so text sent under the name scan.png is refused.
      const mime = await pictureTypeOf(file);
      if (!mime || !FILE_TYPES.includes(mime)) throw badRequest('Not a picture');
      if (kind !== 'license' && kind !== 'letter') throw badRequest('A licence or a letter?');
      const fileID = newID();
      const target = verificationFile(platform, fileID);
      // Only the account that runs the server may enter this folder.
      await mkdir(dirname(target), { recursive: true, mode: 0o700 });
      await copyFile(file, target);
      // The row comes after the copy, so a failed copy leaves no fileID that points to a missing
      // picture.
      db.run(
        'insert into verificationFiles (fileID, userID, kind, createdAt) values (?, ?, ?, ?)',
        fileID,
        userID,
        kind,
        Date.now(),
      );
      return { fileID };
    },
    { budget: UPLOADS },
  );

  user('/verification/apply', applicationBody, ({ licenseFileID, letterFileID, ...form }, { userID }) => {
    // Without a letter the key must be absent, not undefined: applyForVerification claims a file
    // for each key it finds.
    const files = { license: licenseFileID, ...(letterFileID && { letter: letterFileID }) };
    return { applicationID: applyForVerification(platform, userID, form, files) };
  });

  user('/verification/withdraw', z.object({ applicationID: z.string().max(64) }), ({ applicationID }, { userID }) =>
    withdrawApplication(platform, userID, applicationID),
  );
}
