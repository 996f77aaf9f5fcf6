/*
 * Holds the terms of service in English and Chinese, built like the privacy policy: fixed text,
 * with the operator's name and contact inserted when the module is evaluated. `getLegalDocument`
 * chooses the language by the reader's tag and shows the intro as an opening section without a
 * heading. Section 9 says that the date at the top changes with the terms; that date is the
 * `terms` entry of `LEGAL_UPDATED_DATES` and has to be changed there along with the text.
 */
import type { DocumentLanguage, LegalDocument } from './legalRecord';
import { OPERATOR } from './operator';

/**
 * Ten sections in each language, with 2, 2, 2, 2, 5, 3, 2, 2, 1 and 1 paragraphs; the test
 * compares the counts and the number in front of each heading. The operator's name stands inside a
 * sentence in the intro and again in section 8, so it has to read well there: the fallback gives
 * "the place where the operator of this service is established". What section 4 says about 90 days
 * also appears in section 3 of the privacy policy, and the two should change together.
 */
export const termsOfService: Record<DocumentLanguage, LegalDocument> = {
  en: {
    intro: `These terms are the agreement between you and ${OPERATOR.en.name} (“we”) about using Vrelmoot. By creating an account you accept them. Please read them; we kept them short.`,
    sections: [
      {
        heading: '1. The service',
        paragraphs: [
          'Vrelmoot is a private messenger that people join by invitation. You can chat and, where they are offered, call, share Moments with your friends and use a wallet.',
          'Some accounts may be run by AI and take part in groups, Moments and private chats like other members. Their messages carry no special mark, so don’t rely on what a stranger tells you without checking it.',
        ],
      },
      {
        heading: '2. Your account',
        paragraphs: [
          'Give correct details when you sign up, and keep your password, payment PIN and login codes to yourself. You answer for what happens through your account. If you think that someone else is using it, change your password and remove their device right away.',
          'The number of devices you can be signed in on is limited. Devices that aren’t used for a long time are signed out. Your account is yours alone: don’t sell it, lend it or give it away.',
        ],
      },
      {
        heading: '3. Acceptable use',
        paragraphs: [
          'Don’t use Vrelmoot to break the law, to threaten, harass or deceive people, to send spam or harmful files, to share other people’s private information, or to pass off someone else’s work as your own.',
          'Don’t try to get around security measures, to read what isn’t meant for you, or to disturb the service for others.',
        ],
      },
      {
        heading: '4. Your content',
        paragraphs: [
          'What you write and share remains yours. You allow us to store it, transmit it and adapt its format as far as the service needs this to show it to the people you share it with.',
          'Group owners and admins can remove members and limit who may write. We may delete content or messages that break these terms or the law. Keep your own copy of anything important: photos, videos, voice messages and files can be opened for only 90 days.',
        ],
      },
      {
        heading: '5. Wallet, red packets and transfers',
        paragraphs: [
          'The wallet isn’t a bank account, and the balance earns no interest. Limits, rates and fees are shown before you confirm.',
          'Deposits: send exactly the amount shown, in the selected coin, over the selected network, and within the time given. Money sent in any other way may be lost. The amount credited depends on the rate at the time of review.',
          'Withdrawals are reviewed before they are paid out, and the amount is on hold until then. Check the address carefully: a payment to a wrong address can’t be recovered.',
          'Transfers and red packets take effect at once and can’t be taken back. What nobody claims from a red packet returns to the sender when it expires.',
          'We may hold a payment or limit the wallet while we look into errors, fraud or a legal duty.',
        ],
      },
      {
        heading: '6. Changes to the service and ending it',
        paragraphs: [
          'We improve Vrelmoot continually, and features may change or end. If we close the service, we will tell you in the app in good time, so that you can withdraw your balance.',
          'You can delete your account at any time, in settings or by writing to us, once your wallet is empty and you have handed over or disbanded the groups you own. During the waiting period you can sign in to cancel.',
          'We may suspend or close accounts that break these terms. A remaining balance is paid out unless the law forbids it.',
        ],
      },
      {
        heading: '7. Disclaimers and limits of liability',
        paragraphs: [
          'We work to keep Vrelmoot running, but can’t promise that it is always available, free of errors, or that every message arrives in time. Don’t use it for emergency calls.',
          'As far as the law allows, we aren’t liable for what other people say or do in Vrelmoot, for losses caused by a coin network, or for indirect losses. Nothing here limits liability that the law doesn’t let us limit.',
        ],
      },
      {
        heading: '8. Governing law and disputes',
        paragraphs: [
          `These terms follow the law of the place where ${OPERATOR.en.name} is established. Rules that protect you as a consumer where you live still apply.`,
          'If something goes wrong, please talk to us first. If we can’t settle it together, the competent courts decide.',
        ],
      },
      {
        heading: '9. Changes to these terms',
        paragraphs: [
          'When we change these terms, we change the date at the top. If you keep using Vrelmoot afterwards, the new terms apply. If you don’t agree with them, you can delete your account.',
        ],
      },
      { heading: '10. Contact', paragraphs: [`Questions about these terms? ${OPERATOR.en.contact}`] },
    ],
  },
  zh: {
    intro: `本条款是你与${OPERATOR.zh.name}（以下称「我们」）之间关于使用雀铃的约定。创建账号即表示你接受本条款。我们已尽量写得简短，请阅读后再使用。`,
    sections: [
      {
        heading: '一、服务内容',
        paragraphs: [
          '雀铃是一款仅限受邀加入的私密聊天应用。你可以聊天，并在提供相应功能时通话、与好友分享动态和使用钱包。',
          '部分账号可能由 AI 运行，像普通成员一样参与群聊、动态和私聊，消息上没有特别标识。对陌生人所说的内容，请先核实再相信。',
        ],
      },
      {
        heading: '二、你的账号',
        paragraphs: [
          '注册时请填写真实信息，并妥善保管密码、支付密码和验证码。通过你的账号进行的操作由你负责。如怀疑他人正在使用你的账号，请立即修改密码并移除对方的设备。',
          '同时登录的设备数量有上限，长期未使用的设备会自动退出登录。账号仅限本人使用，请勿出售、出借或转让。',
        ],
      },
      {
        heading: '三、使用规范',
        paragraphs: [
          '请勿利用雀铃从事违法活动，威胁、骚扰或欺骗他人，发送垃圾信息或有害文件，泄露他人隐私，或冒用他人作品。',
          '请勿尝试绕过安全措施、读取不属于你的内容，或干扰他人使用本服务。',
        ],
      },
      {
        heading: '四、你的内容',
        paragraphs: [
          '你发布和分享的内容仍归你所有。为了向你选择的人展示这些内容，你允许我们在必要范围内存储、传输并转换其格式。',
          '群主和管理员可以移除成员，并限制发言。对违反本条款或法律的内容和消息，我们可以删除。重要内容请自行备份：图片、视频、语音和文件仅可在 90 天内查看。',
        ],
      },
      {
        heading: '五、钱包、红包与转账',
        paragraphs: [
          '钱包不是银行账户，余额不产生利息。限额、行情和手续费会在你确认前显示。',
          '充值：请在规定时间内，用所选币种、通过所选网络，转入页面显示的准确数量。以其他方式转入的资金可能无法找回。实际到账以审核时的行情为准。',
          '提现需经审核后打款，审核期间相应金额会被冻结。请仔细核对地址，转到错误地址的资金无法追回。',
          '转账和红包即时生效，无法撤回。红包中无人领取的部分，会在过期后退回给发送者。',
          '在核查错误、欺诈或履行法律义务期间，我们可以暂缓某笔款项或限制钱包功能。',
        ],
      },
      {
        heading: '六、服务的变更与终止',
        paragraphs: [
          '我们会不断改进雀铃，功能可能因此调整或下线。如停止服务，我们会提前在应用内通知，以便你提取余额。',
          '你可以随时在设置中注销账号，或联系我们办理；注销前需清空钱包，并转让或解散你担任群主的群聊。冷静期内登录即可撤回申请。',
          '对违反本条款的账号，我们可以封禁或关闭。除法律禁止外，剩余余额会退还给你。',
        ],
      },
      {
        heading: '七、免责声明与责任限制',
        paragraphs: [
          '我们会尽力保持雀铃正常运行，但无法保证服务始终可用、没有差错，或每条消息都能及时送达。请勿用雀铃拨打紧急求助电话。',
          '在法律允许的范围内，对他人在雀铃中的言行、区块链网络造成的损失以及间接损失，我们不承担责任。法律不允许限制的责任不受本条款影响。',
        ],
      },
      {
        heading: '八、适用法律与争议解决',
        paragraphs: [
          `本条款适用${OPERATOR.zh.name}所在地的法律。你所在地保护消费者的规定仍然适用。`,
          '如有争议，请先与我们协商。协商不成的，由有管辖权的法院裁决。',
        ],
      },
      {
        heading: '九、条款的变更',
        paragraphs: ['本条款变更时，我们会更新顶部的日期。此后继续使用雀铃，即适用新条款；如不同意，你可以注销账号。'],
      },
      { heading: '十、联系我们', paragraphs: [`对本条款有任何疑问，${OPERATOR.zh.contact}`] },
    ],
  },
};
