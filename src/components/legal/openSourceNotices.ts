/*
 * Holds the hand-written part of the open-source notices, in English and Chinese. The reader sees
 * the intro first, then five sections, and after them the package list that `LegalArticle` appends
 * from the build's own data. The two parts are independent: replacing a library changes the
 * generated list, but the credits here have to be edited by hand. These notices have no entry
 * among the update dates, so no date is shown above them.
 */
import type { DocumentLanguage, LegalDocument } from './legalRecord';

/**
 * Both languages must keep the same sections with the same number of paragraphs, at present 6, 4,
 * 1, 1 and 1, or the test fails. The headings go without numbers, unlike those of the other two
 * documents, and the test checks that as well. "Other dependencies" promises a list below, which
 * holds only while the generated section comes after these. The last section sends readers to the
 * contact in the privacy policy, so that policy has to keep one.
 */
export const openSourceNotices: Record<DocumentLanguage, LegalDocument> = {
  en: {
    intro: 'Vrelmoot is built with open-source software. These are the works it owes most to, with their licenses.',
    sections: [
      {
        heading: 'Core frameworks',
        paragraphs: [
          'React, for the interface — MIT',
          'SQLite, for the messages kept on your device — public domain',
          'wa-sqlite, which runs SQLite in the browser — MIT',
          'i18next, for the texts in two languages — MIT',
          'Zustand and TanStack Query, for the app’s data — MIT',
          'Workbox, for starting without a connection — MIT',
        ],
      },
      {
        heading: 'Graphics',
        paragraphs: [
          'Noto Sans SC, the typeface — SIL Open Font License 1.1',
          'Lucide, the icons — ISC',
          'PhotoSwipe, for looking at photos — MIT',
          'heic-to with libheif, for opening HEIC photos — LGPL-3.0',
        ],
      },
      {
        heading: 'Other dependencies',
        paragraphs: ['Vrelmoot uses further libraries, each under its own license. The list below names them all.'],
      },
      {
        heading: 'Stickers',
        paragraphs: [
          'Stickers drawn for Vrelmoot are part of it. All other sticker packs come under the licenses of their artists.',
        ],
      },
      {
        heading: 'Acknowledgements',
        paragraphs: [
          'Thank you to everyone who writes, draws and maintains these works. If something is missing here, please tell us through the contact in the Privacy Policy on the About page.',
        ],
      },
    ],
  },
  zh: {
    intro: '雀铃的开发离不开开源软件。以下是对它帮助最大的作品及其许可证。',
    sections: [
      {
        heading: '核心框架',
        paragraphs: [
          'React，用于构建界面 — MIT',
          'SQLite，用于在本机保存消息 — 公有领域',
          'wa-sqlite，用于在浏览器中运行 SQLite — MIT',
          'i18next，用于中英文文本 — MIT',
          'Zustand 与 TanStack Query，用于管理应用数据 — MIT',
          'Workbox，用于离线启动 — MIT',
        ],
      },
      {
        heading: '图形',
        paragraphs: [
          'Noto Sans SC，字体 — SIL Open Font License 1.1',
          'Lucide，图标 — ISC',
          'PhotoSwipe，用于查看图片 — MIT',
          'heic-to 与 libheif，用于打开 HEIC 图片 — LGPL-3.0',
        ],
      },
      {
        heading: '其他依赖',
        paragraphs: ['雀铃还使用了其他开源库，它们适用各自的许可证，完整列表见下文。'],
      },
      {
        heading: '贴纸',
        paragraphs: ['雀铃原创的贴纸是本应用的一部分。其他贴纸包适用其作者的许可证。'],
      },
      {
        heading: '致谢',
        paragraphs: [
          '感谢所有创作和维护这些作品的人。如有遗漏，请通过「关于」页面中《隐私政策》所列的联系方式告诉我们。',
        ],
      },
    ],
  },
};
