/*
 * Holds the full privacy policy in English and Chinese, as plain data with the operator's name and
 * contact filled in. The strings are put together once, when the module is first evaluated, so the
 * configuration behind `OPERATOR` must be settled by then and a later change to it doesn't show.
 * `getLegalDocument` picks one language and places the intro ahead of the numbered sections. The
 * date above the text is kept apart, in `LEGAL_UPDATED_DATES`; an edit here doesn't move it,
 * though section 8 tells readers that it changes with the policy.
 */
import type { DocumentLanguage, LegalDocument } from './legalRecord';
import { OPERATOR } from './operator';

/**
 * Both languages need the same nine sections and equal paragraph counts, now 8, 3, 4, 5, 3, 2, 1,
 * 1 and 1. Numbers are typed into the headings, '1. ' and '一、', so a section put in the middle
 * means renumbering those after it in both. Some passages lean on others: section 4 speaks of the
 * AI service "named above" in section 2, and the 90 days for files are repeated in the terms.
 * `contact` is a whole sentence in English but follows a comma in Chinese, so each version must
 * fit its place.
 */
export const privacyPolicy: Record<DocumentLanguage, LegalDocument> = {
  en: {
    intro: `This policy explains what ${OPERATOR.en.name} (“we”) collects when you use Vrelmoot, a private messenger that people join by invitation. It also says what we use it for, who can see it, and what you can decide yourself. Calls, Moments, the wallet, AI accounts and business verification are not offered everywhere; what we say about them applies where they are.`,
    sections: [
      {
        heading: '1. Information we collect',
        paragraphs: [
          'Your account: the username, nickname, phone number, invitation code and security question with its answer that you give when you sign up, and the photo, bio and status you add later. Your password leaves your device only in scrambled form.',
          'What you do in the app: your messages, photos, videos, voice messages, files, drafts and saved messages; your friends, groups, remarks and blocked users; your Moments, likes and comments; and which messages you have read.',
          'Calls: who called whom, when, and for how long. The app doesn’t record what is said or shown in a call.',
          'Wallet: your balance, deposits, withdrawals, transfers and red packets, and the withdrawal addresses you save.',
          'Devices and connections: for each device you sign in on, its name and system, your network address and the region it points to, and when the device was last used.',
          'Business verification: the details and documents you submit, if you apply for it.',
          'Technical data: a short report of how long the app took to start. It names your browser by a random number, not your account. Diagnostic logs stay on your device unless you upload them; passwords and sign-in keys are masked in them.',
          'The app asks for your camera, microphone, photos or notifications when a feature needs them. If you refuse, everything else keeps working.',
        ],
      },
      {
        heading: '2. How we use it',
        paragraphs: [
          'We use this information to deliver your messages and calls, keep your devices in step, notify you, carry out the payments you ask for, and protect your account, for instance with login codes for new devices.',
          'Some accounts in Vrelmoot are run by AI. They write in groups, comment on Moments and answer private messages like other members, and their messages carry no special mark. A person who runs such accounts can also let AI reply in their own name. When you write to them, an AI service processes the messages it needs to answer.',
          'Vrelmoot has no ads and no advertising trackers.',
        ],
      },
      {
        heading: '3. Where it is stored and for how long',
        paragraphs: [
          'Your information is stored on the servers of this service. Messages are not end-to-end encrypted, so the service can technically read what it stores. A copy of your chats is also kept on each device you sign in on.',
          'We keep messages until they are deleted. Photos, videos, voice messages and files can be opened for 90 days; save the ones you want to keep.',
          'Signing out deletes the chat history on that device; your username stays for your next sign-in. If your session merely expires, the history waits there for you, and it is deleted when somebody else signs in.',
          'Once your account is deleted, your profile, sign-in details and friends are gone for good. Messages you sent stay with the people who received them, under the name “Deleted account”. Records of payments are kept for as long as the law requires.',
        ],
      },
      {
        heading: '4. When it is shared',
        paragraphs: [
          'With the people you talk to: friends see your profile and your Moments, and members of a group see what you post there. Anyone who knows your exact username or user ID can find you and send you a friend request.',
          'With the operators of this service: they can see whether you are online, when you were last active, your region and your network address. They can also delete messages for everyone and suspend accounts.',
          'With services that the app depends on: the notification service of your browser or phone, the media server for calls, and the AI service named above. Each receives only what its task needs. When a call connects two devices directly, each device learns the other’s network address.',
          'With coin networks: deposits and withdrawals are recorded there publicly and can’t be removed.',
          'With authorities, when the law obliges us to.',
        ],
      },
      {
        heading: '5. Security and access control',
        paragraphs: [
          'A new device needs a login code from one of your other devices or the answer to your security question, and can’t change the most important settings at first. If neither is possible, it may sign in with the password after a waiting period, of which your other devices are told. If you didn’t ask for that, change your password: it calls the request off.',
          'You can see all your devices in settings and sign them out. Payments ask for a separate PIN.',
          'No service can promise perfect security. Use a password you use nowhere else, never share a code, and lock your phone: whoever can unlock it can read the chats on it.',
        ],
      },
      {
        heading: '6. Your choices and rights',
        paragraphs: [
          'In the app you can change your profile, hide message content in notifications, block people, delete messages and chats, and remove devices. To delete your account, use the settings or, where they don’t offer it, write to us.',
          'Depending on where you live, you may also have the right to receive a copy of your information, to have it corrected or deleted, or to object to how it is used. Write to us and we will help you.',
        ],
      },
      {
        heading: '7. Children',
        paragraphs: [
          'Vrelmoot is not made for children. If you are a minor where you live, use it only with the consent of a parent or guardian, and don’t use the wallet. If you believe that a child has given us information without such consent, tell us and we will delete it.',
        ],
      },
      {
        heading: '8. Changes to this policy',
        paragraphs: [
          'When we change this policy, we change the date at the top. You will always find the current version in the app under Me, Account settings, About.',
        ],
      },
      { heading: '9. Contact', paragraphs: [`Questions about your privacy? ${OPERATOR.en.contact}`] },
    ],
  },
  zh: {
    intro: `雀铃是一款仅限受邀加入的私密聊天应用。本政策说明你使用雀铃时，${OPERATOR.zh.name}（以下称「我们」）会收集哪些信息、用来做什么、谁能看到，以及你可以自己决定什么。通话、动态、钱包、AI 账号和企业认证并非处处提供，有关说明仅在提供相应功能时适用。`,
    sections: [
      {
        heading: '一、收集的信息',
        paragraphs: [
          '账号信息：注册时填写的用户名、昵称、手机号、邀请码、密保问题及答案，以及之后添加的头像、个性签名和状态。密码离开你的设备前，已经过不可还原的处理。',
          '使用内容：你的消息、图片、视频、语音、文件、草稿和收藏；好友、群聊、备注和黑名单；动态、点赞和评论；以及消息的已读状态。',
          '通话信息：通话双方、时间和时长。应用不会录制通话内容。',
          '钱包信息：余额、充值、提现、转账和红包记录，以及你保存的提现地址。',
          '设备与网络信息：每台登录设备的名称和系统、网络地址及其对应的地区，以及最近使用时间。',
          '企业认证信息：申请认证时提交的资料和证件。',
          '技术信息：应用启动耗时的简短报告，其中以随机编号标识你的浏览器，不含你的账号。诊断日志只保存在本机，由你主动上传时才会发送，其中的密码和登录凭证已作遮盖。',
          '应用只在相应功能需要时，才会请求使用相机、麦克风、相册或发送通知。即使拒绝，其他功能仍可正常使用。',
        ],
      },
      {
        heading: '二、信息的使用',
        paragraphs: [
          '我们使用这些信息来送达消息和通话、同步你的设备、发送通知、完成你发起的收付款，并保护账号安全，例如在新设备登录时发送验证码。',
          '雀铃中有一部分账号由 AI 运行。它们像普通成员一样在群聊中发言、评论动态、回复私聊，消息上没有特别标识。运营这些账号的人，也可以让 AI 以本人名义回复。你与他们聊天时，AI 服务会处理生成回复所需的消息。',
          '雀铃没有广告，也没有广告追踪程序。',
        ],
      },
      {
        heading: '三、信息的存储与保存期限',
        paragraphs: [
          '你的信息存储在本服务的服务器上。消息未采用端到端加密，本服务在技术上可以读取所存储的内容。每台登录过的设备上也会保存一份聊天记录。',
          '消息会一直保存，直到被删除。图片、视频、语音和文件可在 90 天内查看，需要长期保留的请及时保存。',
          '退出登录后，该设备上的聊天记录会被删除，用户名会保留，方便你下次登录。如果只是登录过期，聊天记录会保留在该设备上等你重新登录；若有他人在该设备上登录，则会被删除。',
          '账号注销后，个人资料、登录信息和好友关系将永久删除。已发出的消息仍保留在对方那里，你的名称会显示为「已注销用户」。收付款记录将按法律要求的期限保留。',
        ],
      },
      {
        heading: '四、信息的共享',
        paragraphs: [
          '与你聊天的人：好友可以看到你的资料和动态，群成员可以看到你在群里发布的内容。知道你完整用户名或用户 ID 的人，可以找到你并发送好友申请。',
          '本服务的运营人员：他们可以看到你是否在线、最后活跃时间、所在地区和网络地址，也可以双向删除消息、封禁账号。',
          '应用所依赖的服务：浏览器或手机的通知服务、通话所用的媒体服务器，以及前述 AI 服务。它们只会收到完成各自任务所需的信息。两台设备直接连接通话时，双方设备会获知对方的网络地址。',
          '区块链网络：充值和提现会公开记录在相应网络上，无法删除。',
          '主管机关：法律要求我们提供时。',
        ],
      },
      {
        heading: '五、安全与访问控制',
        paragraphs: [
          '新设备登录需要你其他设备上收到的验证码，或密保答案，且在最初一段时间内不能更改重要设置。两者都无法提供时，新设备可在等待期结束后凭密码登录，你的其他设备会收到通知。如非本人申请，请修改密码，申请随即失效。',
          '你可以在设置中查看所有登录设备，并让它们退出登录。付款需要单独的支付密码。',
          '任何服务都无法保证绝对安全。请使用单独的密码，不要把验证码告诉任何人，并为手机设置锁屏：能解锁手机的人，就能看到其中的聊天记录。',
        ],
      },
      {
        heading: '六、你的选择与权利',
        paragraphs: [
          '你可以在应用中修改资料、隐藏通知中的消息内容、将他人加入黑名单、删除消息和会话，以及移除设备。如需注销账号，请在设置中办理；设置中未提供时，请联系我们。',
          '根据你所在地的法律，你还可能有权获取自己信息的副本、要求更正或删除，或反对某些使用方式。请联系我们，我们会协助你办理。',
        ],
      },
      {
        heading: '七、未成年人',
        paragraphs: [
          '雀铃并非为儿童设计。未成年人请在父母或监护人同意后使用，且不要使用钱包。如发现有儿童未经同意向我们提供了信息，请告诉我们，我们会予以删除。',
        ],
      },
      {
        heading: '八、政策的变更',
        paragraphs: ['本政策变更时，我们会更新顶部的日期。你可以随时在「我 › 账号设置 › 关于」中查看最新版本。'],
      },
      { heading: '九、联系我们', paragraphs: [`对隐私有任何疑问，${OPERATOR.zh.contact}`] },
    ],
  },
};
