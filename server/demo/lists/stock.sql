-- 100,000 movements, the last ones on the day given. What varies follows from the number. Each receipt brings what the
-- next issues take away, so that those of a product add up to its stock and never fall below it.
insert into stock_moves
with recursive
  numbers (number) as (select 1 union all select number + 1 from numbers where number < 100000),
  products as materialized (select row_number() over (order by ccode) - 1 as place, * from vo_product),
  moves as (select number, number * 7919 % (select count(*) from products) as place, 1 + (number * 13 + number / 120 * 7) % 20 as taken from numbers),
  turns as (select *, row_number() over (partition by place order by number desc) - 1 + place % 4 as turn from moves),
  rounds as (
    select
      *,
      row_number() over (partition by place order by number) = 1 as is_first,
      row_number() over (partition by place, turn / 5 order by number) = 1 as brings,
      sum(taken) over (partition by place, turn / 5) - taken as brought
    from turns
  ),
  results as (
    select
      number,
      date(?, ((number - 100000) / 137) || ' days') as day,
      case when is_first or not brings and taken = 1 then 'count' when brings then 'in' else 'out' end as type,
      iif(brings, brought, -taken) + iif(is_first, istock, 0) as quantity,
      products.*
    from rounds join products using (place)
  )
select
  number,
  'KC' || substr(day, 3, 2) || substr(day, 6, 2) || printf('%06d', number),
  day,
  type,
  ccode,
  cname,
  cspec,
  cunit,
  json_array('中心仓', '北区仓', '南岭仓', '门店仓') ->> (place % 4),
  quantity,
  icost,
  round(quantity * icost, 2),
  json_array('黄柏', '邓涛', '罗彬') ->> (number / 11 % 3)
from results
order by number
