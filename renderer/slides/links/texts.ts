import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  link: ["链接", "Link"],
  insert: ["插入链接", "Insert link"],
  edit: ["编辑链接", "Edit link"],
  remove: ["删除链接", "Remove link"],
  linkTo: ["链接到", "Link to"],
  url: ["网页或电子邮件", "Web page or e-mail"],
  slide: ["本文稿中的幻灯片", "A slide of this presentation"],
  address: ["地址", "Address"],
  whichSlide: ["幻灯片", "Slide"],
  slideNumber: ["幻灯片 {page}", "Slide {page}"],
  badAddress: ["请输入网址或电子邮件地址", "Enter a web or e-mail address"],
  selectOne: ["请先选择文字，或一个不在组合中的对象", "Select text, or one object that is not in a group"],
  appStatusLinkSet: ["已设置链接", "Link set"],
  appStatusLinkRemoved: ["已删除链接", "Link removed"],
  notSet: ["这里没有可以设置链接的内容", "There is nothing here that can take a link"],
});
