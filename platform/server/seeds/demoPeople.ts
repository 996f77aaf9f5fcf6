/*
 * Defines the demo's cast and writes it to the database: users, security answers, profile details,
 * one verified organisation and the ties between people. Faces are painted beforehand and looked
 * up by user id. Accounts are staged nine days ago and friendships eight days ago, so people exist
 * before they are linked. The exported ids are what the other scripts use to say who does what.
 */
import { sendNotice } from '@platform/server/account/notices';
import { createUser } from '@platform/server/account/registration';
import { storeAnswer } from '@platform/server/account/security';
import type { Platform } from '@platform/server/platform';
import type { Media } from './demoMedia';
import type { Light } from './landscape';
import type { Stage } from './stage';

interface Person {
  userID: string;
  nickname: string;
  /** Those with a name can sign in. */
  account?: string;
  /**
   * Without a light no face is painted and the picture address stays empty.
   */
  light?: Light;
  signature?: string;
  status?: number;
  role?: 'admin';
  aiOperator?: 1;
  verifiedOrgName?: string;
  /** has no security question yet: the app asks for one */
  isUnprotected?: true;
}

export const alice = '200000001';
export const ben = '200000002';
export const chen = '200000003';
export const dana = '200000004';
export const olive = '200000005';
export const ines = '200000006';
export const oskar = '200000007';
export const linYue = '200000008';
const vic = '200000009';

/**
 * The position in this list counts: it sets the place number of the face, the minute of
 * registration and the end of the phone number. New people are best added at the end, or those
 * after them change.
 */
const PEOPLE: Person[] = [
  { userID: alice, account: 'alice', nickname: 'Alice Moor', light: 'dawn', signature: 'Slow mornings, long walks' },
  { userID: ben, account: 'ben', nickname: 'Ben Castor', light: 'forest', signature: 'Fixing things', status: 1 },
  {
    userID: chen,
    account: 'chen',
    nickname: '陈知遥',
    light: 'sea',
    signature: '山高水长',
    status: 3,
    verifiedOrgName: '知遥茶舍',
  },
  { userID: dana, account: 'dana', nickname: 'Dana Whitlock', light: 'autumn' },
  { userID: olive, account: 'olive', nickname: 'Olive Hart', light: 'dusk', role: 'admin', aiOperator: 1 },
  { userID: ines, nickname: 'Ines Duarte', signature: 'Choir on Mondays' },
  { userID: oskar, nickname: 'Oskar Lind', light: 'night' },
  { userID: linYue, nickname: '林悦' },
  { userID: vic, account: 'vic', nickname: 'Vic', isUnprotected: true },
];

/**
 * `flatMap` drops the empty lists, so only people who have an account name remain.
 */
export const DEMO_ACCOUNTS = PEOPLE.flatMap(({ account }) => account ?? []);

const DAY = 24 * 60;

/**
 * Pairs every user id with an address. Place numbers start at 20: Alice gets 20, and Oskar, at
 * index 6, gets 26.
 */
export const paintFaces = async (media: Media) =>
  new Map(
    await Promise.all(
      PEOPLE.map(async ({ userID, light }, index): Promise<[string, string]> => {
        return [userID, light ? await media.avatar(userID, light, index + 20) : ''];
      }),
    ),
  );

interface Secrets {
  pwHash: string;
  questionID: number;
  answerHash: string;
}

export function createPeople(platform: Platform, stage: Stage, faces: Map<string, string>, secrets: Secrets) {
  const { db, im } = platform;
  for (const [index, person] of PEOPLE.entries()) {
    // One minute apart: Alice at 12,960 minutes ago, Vic, the ninth, at 12,952.
    stage.at(9 * DAY - index, () => {
      createUser(platform, {
        ...person,
        faceURL: faces.get(person.userID) ?? '',
        pwHash: person.account ? secrets.pwHash : '',
        // a range kept free for stories
        areaCode: '+1',
        phoneNumber: `20255501${String(index + 10)}`,
      });
      sendNotice(platform, person.userID, { i18nKey: 'welcome' });
    });
    // Everybody but Vic gets the same question and answer, including those who have no account
    // name.
    if (!person.isUnprotected) storeAnswer(db, person.userID, secrets.questionID, secrets.answerHash);
    // `verifiedNickname` is copied from the `nickname` column of the same row, so the user must
    // have been created first. `verifiedAt` is set only with an organisation name, which here is
    // Chen alone. The insert after the loop reads these columns back to build the matching
    // application, so it depends on this update.
    db.run(
      'update users set signature = ?, status = ?, verifiedOrgName = ?, verifiedAt = ?, verifiedNickname = nickname where userID = ?',
      person.signature ?? '',
      person.status ?? 0,
      person.verifiedOrgName ?? '',
      person.verifiedOrgName ? Date.now() : 0,
      person.userID,
    );
  }

  // the application that the badge stands on
  db.run(
    `insert into verifications (applicationID, userID, state, orgType, orgName, creditCode, legalName, contactName,
     contactPhone, note, submittedAt, reviewedAt)
     select 'demo-' || userID, userID, 'approved', 'company', verifiedOrgName, '91310105MA1FL3XW2T', nickname, nickname,
     phoneNumber, '', verifiedAt, verifiedAt from users where verifiedOrgName <> ''`,
  );

  // Alice is linked to all six. Ben's own list leaves her out because the first loop has already
  // joined the two.
  const friends = [ben, chen, olive, ines, oskar, linYue];
  stage.at(8 * DAY, () => {
    for (const friend of friends) im.befriend(alice, friend);
    for (const friend of [chen, olive, ines, oskar, linYue]) im.befriend(ben, friend);
    im.befriend(chen, olive);
    im.befriend(chen, linYue);
    im.befriend(dana, olive);
  });
  stage.at(2 * DAY, () => im.request(alice, 'addBlack', { toUserID: vic }));
  // Dana is not among Alice's friends, so this request from 90 minutes ago is left waiting for an
  // answer.
  stage.at(90, () => im.request(dana, 'addFriend', { toUserID: alice, reqMsg: 'Hi, we met at the hut on Sunday' }));
}
