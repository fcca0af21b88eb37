-- 100,000 movements, the last ones on the day given. What varies follows from the number.
insert into stock_moves
with recursive
  numbers (number) as (select 1 union all select number + 1 from numbers where number < 100000),
  products as materialized (select row_number() over (order by ccode) - 1 as place, * from vo_product),
  moves as materialized (
    select
      number,
      case when number % 100 = 0 then 'count' when number % 5 < 2 then 'in' else 'out' end as type,
      (number * 7919) % (select count(*) from products) as product,
      1 + (number * 37) % 60 as quantity,
      date(?, ((number - 100000) / 137) || ' days') as day
    from numbers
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
  json_array('中心仓', '北区仓', '南岭仓', '门店仓') ->> (number / 3 % 4),
  quantity,
  icost,
  round(quantity * icost, 2),
  json_array('黄柏', '邓涛', '罗彬') ->> (number / 11 % 3)
from moves join products on place = product
order by number
